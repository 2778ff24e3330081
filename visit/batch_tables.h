#pragma once
// The tables that every item of a batch adds rows to.
#include <map>
#include <set>
#include <unordered_set>

#include "visit/own_files.h"

// The wanted file, or one with "_2" beside it when that doesn't begin with its head any more: an office
// program may have saved it in a form of its own.
Path own_table(const Path& wanted, View head);

class BatchTables {
 public:
  BatchTables() = default;
  ~BatchTables();  // the end of the batch
  BatchTables(const BatchTables&) = delete;
  BatchTables& operator=(const BatchTables&) = delete;

  // Adds to what earlier batches wrote. Of an item that they had, too, only the new rows stay at the end.
  // Rows come without their last line end.
  bool add_rows(const Path& file, View head, View rows);
  void drop_rows(const Path& file, View head, View link);  // those of earlier batches
  std::set<Path> files() const;

  // The data package that the items share, and the pictures beside it. What is known of them stays from one
  // item to the next: there may be thousands.
  OwnFiles& package(Outcome&);

 private:
  struct Table {
    char separator = '\t';
    Bytes earlier{};                    // what other batches wrote
    std::unordered_set<Bytes> items{};  // that this one has
  };
  Table& table(const Path& file, View head);
  std::map<Path, Table> tables_;
  std::optional<OwnFiles> package_;
};
