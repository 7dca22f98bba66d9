import { hasText } from '@shared/cowork/text';
import { errorText } from '@shared/errorText';
import { isRecord, parseJson, recordOf } from '@shared/json';
import { withTimeLimit } from '@shared/withTimeLimit';
import type { CoworkPendingSteer, KeptTexts } from '@window/state/cowork';
import { store } from '@window/state/store';
import { createStore, get, set } from 'idb-keyval';
import { pageStorage } from '../pageStorage';
import { logDiagnostic } from './diagnostics';
import { coworkActions, coworkState } from './sessionState';

const KEY = 'typed-texts';
const SAVE_DELAY_MS = 300;
/** The window does not wait longer for a database that hangs. Texts that are read later still come back. */
const READ_LIMIT_MS = 2_000;

const database = createStore('keyval-store', 'keyval');

let isKeeping = false;
/** What the database was last given, and what it has confirmed. */
let saved: KeptTexts | undefined;
let confirmed: KeptTexts | undefined;
let timer: ReturnType<typeof setTimeout> | undefined;
let hasFailed = false;

/**
 * Brings back what was typed and not sent before the page ended, and keeps it from now on. The database outlives a killed
 * browser, but drops what a page gives it in its last moment. Local storage is the other way round.
 */
export async function restoreTypedTexts(): Promise<void> {
  if (isKeeping) return; // an earlier start got as far as this
  isKeeping = true;
  const restore = async () => {
    const kept = await get<unknown>(KEY, database);
    const lastWords = parseJson(pageStorage.read(KEY) ?? '');
    store.dispatch(coworkActions.restoreTexts(readableOf(newerOf(kept, lastWords))));
  };
  try {
    await withTimeLimit(restore(), READ_LIMIT_MS, 'reading did not finish');
  } catch (error) {
    logDiagnostic('warn', `unsent texts could not be read: ${errorText(error)}.`);
  }
  saved = confirmed = textsOf(coworkState());
  store.subscribe(() => {
    if (!differsFrom(saved)) return;
    // A sent text must not come back as a draft, even if the page ends right now.
    if (hasLostText()) void save();
    else timer ??= setTimeout(save, SAVE_DELAY_MS);
  });
  document.addEventListener('visibilitychange', () => {
    if (document.visibilityState !== 'hidden' || !differsFrom(confirmed)) return;
    pageStorage.write(KEY, JSON.stringify({ ...textsOf(coworkState()), savedAt: Date.now() }));
    void save();
  });
}

const textsOf = ({ draftPrompts, steerDrafts, pendingSteers, rejectedSteers }: KeptTexts): KeptTexts => ({
  draftPrompts,
  steerDrafts,
  pendingSteers,
  rejectedSteers,
});

function differsFrom(stored: KeptTexts | undefined): boolean {
  const texts = textsOf(coworkState());
  return Object.entries(texts).some(([name, value]) => value !== stored?.[name as keyof KeptTexts]);
}

function hasLostText(): boolean {
  const texts = textsOf(coworkState());
  return Object.entries(saved ?? {}).some(([name, before]) => {
    const now = texts[name as keyof KeptTexts];
    return Object.keys(before).some(key => !now[key]);
  });
}

async function save(): Promise<void> {
  clearTimeout(timer);
  timer = undefined;
  const texts = textsOf(coworkState());
  saved = texts;
  try {
    await set(KEY, { ...texts, savedAt: Date.now() }, database);
    confirmed = texts;
    hasFailed = false;
  } catch (error) {
    // A full disk fails with every change; one line is enough.
    if (!hasFailed) logDiagnostic('warn', `unsent texts could not be kept: ${errorText(error)}.`);
    hasFailed = true;
  }
}

/** Records without a time are older than the page's last words. */
const newerOf = (kept: unknown, lastWords: unknown): unknown => (timeOf(lastWords) > timeOf(kept) ? lastWords : kept);

const timeOf = (record: unknown) => (isRecord(record) && typeof record.savedAt === 'number' ? record.savedAt : 0);

/** Leaves out what is damaged. */
function readableOf(kept: unknown): KeptTexts {
  const fields = recordOf(kept);
  const entries = <Value>(name: keyof KeptTexts, isReadable: (value: unknown) => value is Value) =>
    Object.fromEntries(
      Object.entries(isRecord(fields[name]) ? fields[name] : {}).filter((entry): entry is [string, Value] =>
        isReadable(entry[1]),
      ),
    );
  return {
    draftPrompts: entries('draftPrompts', hasText),
    steerDrafts: entries('steerDrafts', hasText),
    pendingSteers: entries('pendingSteers', isSteerList),
    rejectedSteers: entries('rejectedSteers', isSteerList),
  };
}

const isSteerList = (value: unknown): value is CoworkPendingSteer[] =>
  Array.isArray(value) &&
  value.length > 0 &&
  value.every(
    steer => isRecord(steer) && [steer.id, steer.sessionId, steer.text].every(text => typeof text === 'string'),
  );
