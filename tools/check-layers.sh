#!/bin/sh
# Names every include that goes against the order of tools/layers.txt. Tests may bring what they need, but the game only
# through the fixtures in tests/.
cd "$(dirname "$0")/.." || exit 1
grep -r --include='*.h' --include='*.cpp' '^#include "' engine platform game | awk -F'"' '
	function layer(path, i) {
		for (i = 1; i <= count; ++i)
			if (index(path, name[i] "/") == 1)
				return i
		return count + 1
	}
	function isGame(path) { return index(path, "game/") == 1 }
	NR == FNR { if ($0 !~ /^#/) name[++count] = $0; next }
	{
		file = substr($1, 1, index($1, ":") - 1)
		isTest = file ~ /\/tests\//
		if (layer(file) > count)
			fault = "lies in no layer"
		else if (!isGame(file) && isGame($2))
			fault = "includes the game: " $2
		else if (!isTest && layer($2) > layer(file) && (file ~ /\.h$/ || layer($2) > count))
			fault = "includes upwards: " $2
		else
			next
		print file " " fault
		failed = 1
	}
	END { exit failed }' tools/layers.txt - >&2
