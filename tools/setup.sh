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
	[ -z "$(list_missing "$@")" ] || alone build/install install "$@"
}

list_missing() {
	for package in "$@"; do
		dpkg-query -W -f='${Status}' "$package" 2>/dev/null | grep -q 'ok installed' || printf ' %s' "$package"
	done
}

install() {
	missing=$(list_missing "$@")
	[ -n "$missing" ] || return 0 # another has installed them meanwhile

	# A dead entry among apt's sources fails the update, though all of this may come from the others.
	line="apt-get update -qq; apt-get install -q -y --no-install-recommends$missing"
	if [ "$(id -u)" = 0 ]; then
		as_root=
	elif command -v sudo >/dev/null; then
		as_root=sudo
	else
		printf '%s\n' "Packages are missing, and there is no sudo. Run this line as root, then start again as yourself:" "$line" >&2
		return 1
	fi
	echo "Installing, which may take a few minutes:$missing"
	$as_root env DEBIAN_FRONTEND=noninteractive sh -c "$line" || {
		printf '%s\n' "These packages could not be installed. You can run the same line as root:" "$line" >&2
		return 1
	}
}

# build <folder> <build type> <targets...>
build() {
	alone "$1" compile "$@"
}

# alone <lock> <function> <arguments...>: two at once would spoil each other's files, so the second waits. The game is
# started behind this, and holds up nobody.
alone() {
	lock=$1.lock
	shift
	mkdir -p build || exit 1
	if [ -n "$(find build ! -type l ! -writable -print -quit)" ]; then
		printf '%s\n' "Somebody else has built here, perhaps root. Run this line as root, then start again as yourself:" \
			"chown -R $(id -u):$(id -g) '$PWD/build'" >&2
		exit 1
	fi
	(
		flock -n 9 || {
			echo "Another ./play or ./check is at this already. Waiting until it is done."
			flock 9
		}
		"$@"
	) 9>"$lock" || exit 1
}

compile() {
	folder=$1 type=$2
	shift 2
	# A build holds the places of its sources. Moved or copied, it would miss them, or build those of the original.
	sources=$(sed -n 's/^CMAKE_HOME_DIRECTORY:INTERNAL=//p' "$folder/CMakeCache.txt" 2>/dev/null)
	[ -z "$sources" ] || [ "$sources" -ef . ] || rm -rf "$folder"
	if command -v ccache >/dev/null && ! mkdir -p "$(ccache -k cache_dir)/tmp" 2>/dev/null; then
		export CCACHE_DIR="$PWD/build/ccache" # the home folder cannot be written
	fi
	if [ ! -f "$folder/build.ninja" ]; then
		echo "Building for the first time, which takes a few minutes."
		cmake -G Ninja -S . -B "$folder" -DCMAKE_BUILD_TYPE="$type" >"$folder.log" 2>&1 || {
			cat "$folder.log" >&2
			return 1
		}
	fi
	if [ "$CI" != true ]; then
		cmake --build "$folder" --target "$@"
		return
	fi
	# Only here warnings fail, for another compiler finds others. They are no errors to the compiler, or ccache would keep
	# its results apart from everybody's.
	cmake --build "$folder" --target "$@" >"$folder.log" 2>&1
	built=$?
	cat "$folder.log"
	if [ $built != 0 ] || grep -q 'warning: .*\[-W' "$folder.log"; then
		echo "There are errors or warnings." >&2
		return 1
	fi
}
