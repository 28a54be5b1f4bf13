#include "tests/playthrough/Logbook.h"

#include "tests/TestFolders.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <fcntl.h>
#include <fstream>
#include <unistd.h>

Logbook::Logbook() : m_nStandardError(dup(STDERR_FILENO))
{
	std::filesystem::create_directories(GetFile("").parent_path());
	const int file = open(GetFile(".log").c_str(), O_WRONLY | O_CREAT | O_TRUNC, 0644);
	dup2(file, STDERR_FILENO);
	close(file);
	setenv("HALVECS_TRACE", "1", 1);
}

Logbook::~Logbook()
{
	unsetenv("HALVECS_TRACE");
	dup2(m_nStandardError, STDERR_FILENO);
	close(m_nStandardError);
	if (testing::Test::HasFailure())
		std::printf("The trace is in %s\n", GetFile(".log").c_str());
	else
		std::filesystem::remove(GetFile(".log"));
}

std::filesystem::path Logbook::GetFile(const char *extension)
{
	const testing::TestInfo *test = testing::UnitTest::GetInstance()->current_test_info();
	std::string name = test ? std::string(test->test_suite_name()) + "." + test->name() : "bench";
	std::ranges::replace(name, '/', '.');
	return GetBuildFolder() / "playthrough" / (name + extension);
}

void Logbook::Note(const std::string &words)
{
	std::fprintf(stderr, "[player] %s\n", words.c_str());
}

std::vector<std::string> Logbook::ReadComplaints()
{
	std::vector<std::string> complaints;
	std::ifstream file(GetFile(".log"));
	for (std::string line; std::getline(file, line);)
		if (!line.starts_with('['))
			complaints.push_back(line);
	return complaints;
}
