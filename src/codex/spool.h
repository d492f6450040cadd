#pragma once

#include "collect.h"

// What waits for the server, by the flavor of the game that it belongs to.
namespace tallowick {

// Adds records to those that wait already: counters grow, places and lists are united, and what is known
// replaces what was known before.
void merge_into_spool(
    SpooledFlavorBatch& batch, const std::optional<std::string>& realm, CodexRecords records);

// The latest snapshot of each character waits.
void merge_into_spool(
    Known<OutgoingArmoryCharacter>& waiting, std::vector<OutgoingArmoryCharacter> characters);

// Notes that records of a file with this digest are in the batch.
void add_watermark(SpooledFlavorBatch& batch, const std::string& digest);

// Closes what waits for sending: the server knows a batch that comes twice, but only when nothing was added
// to it. A flavor whose last batch has no answer yet waits on. Tells whether there is anything new to send.
bool close_batches(CodexLocalSpool& spool);

PendingRecords count_pending(const CodexLocalSpool& spool);

}  // namespace tallowick
