/**
 * Loads the domain and checks that its declarations agree. The host, the pages and the head-office stand-in each import
 * this first, so that a defect stops them, with every problem listed, before they open a database. The first four
 * modules check their tables as they load.
 */
import "#shared/constants/countries.ts";
import "#shared/constants/capabilities.ts";
import "#shared/constants/editions.ts";
import "#shared/constants/messaging.ts";
import { assertMigrationsAreComplete } from "#shared/migrations/completeness.ts";
import {
  assertIndexedFieldsArePresent,
  assertNoFinalFieldConflicts,
  assertNoReservedFieldNames,
} from "#shared/registry/checks.ts";
import { assertMongoIndexesAreSound } from "#shared/registry/server-index-plan.ts";

assertNoFinalFieldConflicts();
assertIndexedFieldsArePresent();
assertNoReservedFieldNames();
assertMigrationsAreComplete();
assertMongoIndexesAreSound();
