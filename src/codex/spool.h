#pragma once

#include "collect.h"

// The data that wait to be sent to the server, by the flavor of their game.
namespace tallowick {

// Adds records to those that are already waiting. Counters are added up, places and lists are joined, and
// newer values replace older ones.
void merge_into_spool(
    SpooledFlavorBatch& batch, const std::optional<std::string>& realm, CodexRecords records);

// For each character, only the newest snapshot waits.
void merge_into_spool(
    Known<OutgoingArmoryCharacter>& waiting, std::vector<OutgoingArmoryCharacter> characters);

// Notes that the batch contains records from a file with this digest.
void add_watermark(SpooledFlavorBatch& batch, const std::string& digest);

// Closes the waiting batches, so that they can be sent. If a batch arrives twice, the server recognises it,
// but only if nothing was added in between. A flavor whose last batch has no answer yet waits. Returns
// whether there is anything new to send.
bool close_batches(CodexLocalSpool& spool);

PendingRecords count_pending(const CodexLocalSpool& spool);

}  // namespace tallowick
