# Read by ./play and ./check: makes sure that what they build with is installed.
# Says nothing and touches nothing when it is.

packages="g++ cmake ninja-build ccache mold
libsdl2-dev zlib1g-dev libtinyxml-dev libjpeg62-turbo-dev libstb-dev libtinygltf-dev nlohmann-json3-dev libbullet-dev
libgtest-dev libbenchmark-dev liblua5.4-dev fonts-dejavu-core fonts-dejavu-extra espeak-ng
libgl1-mesa-dri libegl1 libgles2 libgl1 libgbm1"

missing=$(for package in $packages; do
	dpkg-query -W -f='${Status}' "$package" 2>/dev/null | grep -q 'ok installed' || echo "$package"
done)
if [ -n "$missing" ]; then
	echo "Installing:" $missing
	as_root=
	[ "$(id -u)" = 0 ] || as_root="sudo"
	log=$(mktemp)
	if ! { $as_root apt-get update && $as_root env DEBIAN_FRONTEND=noninteractive \
		apt-get install -y --no-install-recommends $missing; } >"$log" 2>&1; then
		tail -n 20 "$log" >&2
		echo "These packages could not be installed:" $missing >&2
		exit 1
	fi
	rm -f "$log"
fi

# build <folder> <build type> <targets...>
build() {
	folder=$1 type=$2
	shift 2
	mkdir -p "$folder"
	[ -f "$folder/build.ninja" ] || cmake -G Ninja -S . -B "$folder" -DCMAKE_BUILD_TYPE="$type" >"$folder.log" 2>&1 || {
		cat "$folder.log" >&2
		exit 1
	}
	cmake --build "$folder" --target "$@" || exit 1
}
