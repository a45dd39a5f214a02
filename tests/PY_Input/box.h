// A box that starts anew for each case: the engine lives in a process of its own, its files in a folder.
#pragma once

#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cstdio>
#include <filesystem>
#include <fstream>
#include <string>

#include "PY_Input/state.h"
#include "typing.h"

namespace ktv {

class Box : public testing::Test {
 protected:
  Box() {
    char name[] = "/tmp/inputXXXXXX";
    folder_ = std::string(mkdtemp(name)) + "/";
  }
  ~Box() override { std::filesystem::remove_all(folder_); }

  void Write(const std::string& name, std::string_view content) {
    std::ofstream(folder_ + name, std::ios::binary) << content;
  }
  std::string Read(const std::string& name) {
    std::ifstream file(folder_ + name, std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
  }

  // Makes the dictionary of lines "WORD FREQUENCY READING" in UTF-8.
  void MakeDictionary(const std::string& words) {
    std::string command = "/usr/bin/python3 venue/content/pinyin.py " + words + " " + folder_;
    ASSERT_EQ(system(command.c_str()), 0);
    std::filesystem::copy(folder_ + "data", folder_);
  }

  // Starts the engine and gives back the text that `guest` returns, in UTF-8.
  template <typename Guest>
  std::string Start(Guest guest) {
    return InNewProcess([&] {
      main_PY();
      return guest();
    });
  }

  template <typename Guest>
  std::string InNewProcess(Guest guest) {
    int ends[2];
    EXPECT_EQ(pipe(ends), 0);
    pid_t child = fork();
    if (child == 0) {
      py::respath = folder_;
      std::string text = Utf8(guest());
      for (size_t sent = 0; sent < text.size();)
        sent += size_t(write(ends[1], text.data() + sent, text.size() - sent));
      _exit(0);
    }
    close(ends[1]);
    std::string text;
    char part[4096];
    for (ssize_t got; (got = read(ends[0], part, sizeof part)) > 0;) text.append(part, size_t(got));
    close(ends[0]);
    int status = 0;
    waitpid(child, &status, 0);
    EXPECT_EQ(status, 0) << "the engine ended the program";
    return text;
  }

  // What each of the texts, typed one after the other, leaves on show: "composed|candidates|committed".
  std::string StartAndType(std::initializer_list<std::string> texts) {
    return Start([&] {
      std::string all;
      for (const std::string& keys : texts) {
        Shown shown = Type(keys);
        all += (all.empty() ? "" : "\n") + shown.composed + "|" + shown.candidates + "|" + shown.committed;
      }
      return all;
    });
  }

  std::string folder_;
};

}  // namespace ktv
