# Read by ./play and ./check: installs what they need, and builds. Says nothing and touches nothing that is in order.

playing="g++ cmake ninja-build ccache mold
libsdl2-dev zlib1g-dev libtinyxml-dev libjpeg62-turbo-dev libstb-dev libtinygltf-dev nlohmann-json3-dev libbullet-dev
fonts-dejavu-core fonts-dejavu-extra flite libgl1-mesa-dri libgl1"
# The tests draw without a screen, and the programs in bench/ run beside their rivals.
checking="libegl1 libgles2 libgbm1 libgtest-dev libbenchmark-dev liblua5.4-dev librecast-dev"

# provide <packages...>
provide() {
	if ! command -v apt-get >/dev/null; then
		[ -d build ] || printf '%s\n' "This system has no apt. Trying to build with what is there; it takes what Debian calls:" \
			"$(echo "$@" | fold -s -w 100)" >&2
		return
	fi
	missing=$(for package in "$@"; do
		dpkg-query -W -f='${Status}' "$package" 2>/dev/null | grep -q 'ok installed' || echo "$package"
	done)
	[ -n "$missing" ] || return 0

	echo "Installing, which may take a few minutes:" $missing
	as_root=
	[ "$(id -u)" = 0 ] || as_root="sudo"
	if ! { $as_root apt-get update -qq && $as_root env DEBIAN_FRONTEND=noninteractive \
		apt-get install -q -y --no-install-recommends $missing; }; then
		echo "These packages could not be installed:" $missing >&2
		exit 1
	fi
}

# build <folder> <build type> <targets...>
build() {
	folder=$1 type=$2
	shift 2
	mkdir -p "$folder"
	if [ ! -f "$folder/build.ninja" ]; then
		echo "Building for the first time, which takes a few minutes."
		cmake -G Ninja -S . -B "$folder" -DCMAKE_BUILD_TYPE="$type" >"$folder.log" 2>&1 || {
			cat "$folder.log" >&2
			exit 1
		}
	fi
	if [ "$CI" != true ]; then
		cmake --build "$folder" --target "$@" || exit 1
		return
	fi
	# Only here warnings fail, for another compiler finds others. They are no errors to the compiler, or ccache would keep
	# its results apart from everybody's.
	cmake --build "$folder" --target "$@" >"$folder.log" 2>&1
	built=$?
	cat "$folder.log"
	if [ $built != 0 ] || grep -q 'warning: .*\[-W' "$folder.log"; then
		echo "There are errors or warnings." >&2
		exit 1
	fi
}
