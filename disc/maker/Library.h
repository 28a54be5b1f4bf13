#pragma once

#include <string>
#include <vector>

class DiscWriter;
class KRURLIndex;

struct DataRecord
{
	std::string fileName, bytes;
};

// Many assets in one of kind "bdi", which the game reads at a stretch.
void WriteDataIndex(DiscWriter &disc, const std::string &name, const std::vector<DataRecord> &records);

void ListDisc(const DiscWriter &disc, KRURLIndex &library); // adds every asset that is there by now
