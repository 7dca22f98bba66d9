/*
 * Compares summaries of the data instead of the data itself, to prove that a copy or an archive is
 * complete. A database first has to be healthy; then its lists, counts and checksums are compared
 * with those of the source or the manifest. The files of the OpenClaw state have a comparison of
 * their own. A snapshot is held against the live database by names only.
 */
import { readSqliteMigrationSummarySync, readSqliteOutline, type SqliteMigrationSummary } from './sqliteSummary';
import type { OpenClawStateMigrationSummary } from './stateSummary';

/** Every check throws at the first difference. `label` says which copy is checked. */

const COMPARED_LISTS = [
  'tableNames',
  'kvKeys',
  'agentIds',
  'providerKeys',
  'enabledProviderKeys',
  'providerKeysWithApiKey',
  'customProviderKeys',
  'imConfigKeys',
  'scheduledTaskMetaIds',
] as const;

const COMPARED_STATE_FIELDS = [
  'exists',
  'fileCount',
  'totalSizeBytes',
  'checksumSha256',
  'cronFileCount',
  'cronRunFileCount',
  'agentSessionFileCount',
  'openclawConfigExists',
] as const;

type Values = Record<string, string | number>;

/** Returns the summary of a healthy database. */
export function assertMigrationSqliteReadySync(file: string, label: string): SqliteMigrationSummary {
  const summary = readSqliteMigrationSummarySync(file);
  // A missing file is told apart first, so that it is not reported as an unreadable one.
  if (!summary.exists) throw new Error(`${label} is missing crubelai.sqlite.`);
  if (summary.error) throw new Error(`${label} contains an unreadable crubelai.sqlite: ${summary.error}`);
  if (summary.quickCheck !== 'ok') {
    throw new Error(`${label} crubelai.sqlite failed quick_check: ${summary.quickCheck || 'empty result'}`);
  }
  return summary;
}

/** Compares the content. The files may differ. */
export function assertSqliteCriticalSummaryMatches(
  source: SqliteMigrationSummary,
  target: SqliteMigrationSummary,
  label: string,
): void {
  // The order counts in these lists, so both summaries must sort them alike.
  for (const field of COMPARED_LISTS) assertSameList(source[field], target[field], `${label} ${field}`);
  // Only counts are printed in full when they differ. For checksums the message names just the
  // field.
  assertSameRecord('rowCounts', true);
  assertSameRecord('tableContentChecksums');
  assertSameRecord('kvValueChecksums');
  assertSameRecord('imConfigValueChecksums');
  for (const field of ['appConfigChecksumSha256', 'primaryApiKeyPresent'] as const) {
    if (source[field] !== target[field]) throw new Error(`${label} ${field} mismatch.`);
  }
  assertSameRecord('sessionCountsByAgentId', true);

  function assertSameRecord(
    field:
      | 'rowCounts'
      | 'tableContentChecksums'
      | 'kvValueChecksums'
      | 'imConfigValueChecksums'
      | 'sessionCountsByAgentId',
    isShown = false,
  ): void {
    // A manifest comes from JSON and may lack a field, which then counts as empty.
    const [expected = {}, actual = {}]: (Values | undefined)[] = [source[field], target[field]];
    const keys = Object.keys(expected);
    // Equal numbers of keys make the check work both ways: {a: 1} against {a: 1, b: 2} fails by
    // the number, and {a: 1} against {b: 1} because `a` is undefined in the second.
    if (keys.length === Object.keys(actual).length && keys.every(key => expected[key] === actual[key])) return;
    const detail = isShown ? `: expected ${JSON.stringify(expected)}, got ${JSON.stringify(actual)}` : '';
    throw new Error(`${label} ${field} mismatch${detail}.`);
  }
}

/** `actual` describes a healthy database. */
export function assertManifestSqliteSummaryMatches(
  manifest: SqliteMigrationSummary | undefined,
  actual: SqliteMigrationSummary,
  label: string,
): void {
  if (!manifest) throw new Error(`${label} is missing sqlite summary.`);
  if (manifest.exists !== actual.exists) throw new Error(`${label} sqlite existence mismatch.`);
  if (manifest.error) throw new Error(`${label} sqlite summary failed: ${manifest.error}`);
  // As `actual` is healthy, this also refuses a manifest that was written for a damaged database.
  if (manifest.quickCheck !== actual.quickCheck) throw new Error(`${label} sqlite quick_check mismatch.`);
  if (manifest.sizeBytes !== actual.sizeBytes) throw new Error(`${label} sqlite sizeBytes mismatch.`);
  // Here the file itself must be the same byte for byte, unlike in the comparison of content that
  // follows.
  if (manifest.checksumSha256 !== actual.checksumSha256) throw new Error(`${label} sqlite checksum mismatch.`);
  assertSqliteCriticalSummaryMatches(manifest, actual, label);
}

export function assertOpenClawStateSummaryValuesMatch(
  source: OpenClawStateMigrationSummary,
  target: OpenClawStateMigrationSummary,
  label: string,
): void {
  // Errors come first, because two summaries that both failed could agree in every field.
  const error = source.error || target.error;
  if (error) throw new Error(`${label} OpenClaw state summary failed: ${error}`);
  for (const field of COMPARED_STATE_FIELDS) {
    if (source[field] !== target[field]) {
      throw new Error(`${label} OpenClaw state ${field} mismatch: expected ${source[field]}, got ${target[field]}.`);
    }
  }
}

/** The live database goes on changing, so only what stays is compared. */
export function assertDataMigrationSqliteSnapshotMatchesLiveSync(livePath: string, snapshotPath: string): void {
  const live = readSqliteOutline(livePath);
  const snapshot = readSqliteOutline(snapshotPath);
  if (live.quickCheck !== 'ok') {
    throw new Error(`The open crubelai.sqlite failed quick_check: ${live.quickCheck || 'empty result'}`);
  }
  // A table or key added since the snapshot was taken ends up here. `describeFailure` recognizes
  // these messages by their beginning, "Backup snapshot", so the labels must keep it.
  assertSameList(live.tableNames, snapshot.tableNames, 'Backup snapshot tableNames');
  assertSameList(live.kvKeys, snapshot.kvKeys, 'Backup snapshot kvKeys');
}

function assertSameList(expected: string[] = [], actual: string[] = [], what: string): void {
  if (expected.length === actual.length && expected.every((value, index) => value === actual[index])) return;
  throw new Error(`${what} mismatch: expected [${expected.join(', ')}], got [${actual.join(', ')}].`);
}
