// Makes the files of the asset archive from their sources:
//
//   make_assets assets build/release/assets

#include <iostream>

#include "tools/assets/asset_build.h"

int main(int argc, char** argv) {
  if (argc != 3) {
    std::cerr << "usage: make_assets SOURCES OUTPUT\n";
    return 2;
  }
  return quorli::AssetBuild(argv[1], argv[2]).Run() ? 0 : 1;
}
