#pragma once

#include "engine/foundation/KRTypes.h"

#include <deque>
#include <initializer_list>
#include <string>
#include <string_view>
#include <vector>

// The grammar that shapes, skeletons and clips share. A statement is a word and clauses parted by "|"; a line that
// begins with "|" goes on with the statement above. A clause holds numbers, names and settings in any order.
//
//     loft 6 z cloth both | 11 -1 24 7.2 @calf | 10.5 1 48 7 tilt=5

struct Setting
{
	std::string key, value;
};

struct Clause
{
	bool Has(std::string_view name) const;
	const std::string *Find(std::string_view key) const; // null when it is not set
	// The numbers of "key=1,2,3", filled up with the defaults. There may not be more of them.
	std::vector<float> GetNumbers(std::string_view key, std::vector<float> defaults) const;
	std::vector<float> ToNumbers(std::string_view list) const;
	float GetNumber(std::string_view key, float otherwise = 0) const { return GetNumbers(key, {otherwise})[0]; }
	KRVECTOR3 GetVector(std::string_view key) const;
	KRVECTOR3 GetVectorAt(size_t first) const { return {numbers[first], numbers[first + 1], numbers[first + 2]}; }

	// Each gives false after noting the mistake, with file and line.
	bool Refuse(std::string_view reason) const;
	bool ExpectNumbers(size_t least, size_t most) const;
	bool ExpectNames(size_t least, size_t most) const;
	bool ExpectSettings(std::initializer_list<std::string_view> known) const;

	std::vector<float> numbers;
	std::vector<std::string> names;
	std::vector<Setting> settings;

	std::string place;              // "figures.txt:12"
	std::string *mistake = nullptr; // the description's
};

struct Statement
{
	std::string word;
	Clause head;
	std::vector<Clause> clauses; // behind the head
};

// The statements of some files. They stay where they are as long as it lives.
class Description
{
public:
	Description() = default;
	Description(const Description &) = delete;
	Description &operator=(const Description &) = delete;

	std::vector<const Statement *> Read(const std::string &file, const std::string &text); // the new ones

	// The first that was met in reading or using them, as "file:line: reason"; empty while there is none.
	const std::string &GetMistake() const { return m_sMistake; }

private:
	std::deque<Statement> m_Statements;
	std::string m_sMistake;
};

std::vector<std::string_view> SplitList(std::string_view list, char separator);
std::string Quoted(std::string_view word);

// Degrees, for things that face +y: yaw turns left, pitch tips forward, roll tips to the right.
KRMATRIX Turn(KRVECTOR3 yawPitchRoll);
