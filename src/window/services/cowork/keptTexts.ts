import { hasText } from '@shared/cowork/text';
import { errorText } from '@shared/errorText';
import { isRecord } from '@shared/json';
import { withTimeLimit } from '@shared/withTimeLimit';
import type { CoworkPendingSteer, KeptTexts } from '@window/state/cowork';
import { store } from '@window/state/store';
import { createStore, get, set, type UseStore } from 'idb-keyval';
import { logDiagnostic } from './diagnostics';
import { coworkActions, coworkState } from './sessionState';

const KEY = 'typed-texts';
const SAVE_DELAY_MS = 300;
/** The window does not wait longer for a database that hangs. */
const READ_LIMIT_MS = 2_000;

const database = createStore('keyval-store', 'keyval');
/** A page that is reloaded right now loses what it has not committed itself. */
const committed: UseStore = (mode, change) =>
  database(mode, objects => {
    const done = change(objects);
    objects.transaction.commit();
    return done;
  });

let isKeeping = false;
let saved: KeptTexts | undefined;
let timer: ReturnType<typeof setTimeout> | undefined;
let hasFailed = false;

/**
 * Brings back what was typed and not sent before the page ended, and keeps it from now on. Local storage would lose the
 * last words when the browser is killed.
 */
export async function restoreTypedTexts(): Promise<void> {
  if (isKeeping) return; // an earlier start got as far as this
  isKeeping = true;
  try {
    const kept = await withTimeLimit(get<unknown>(KEY, database), READ_LIMIT_MS, 'reading did not finish');
    store.dispatch(coworkActions.restoreTexts(readableOf(kept)));
  } catch (error) {
    logDiagnostic('warn', `unsent texts could not be read: ${errorText(error)}.`);
  }
  saved = textsOf(coworkState());
  store.subscribe(() => {
    if (!hasChanged()) return;
    // A sent text must not come back as a draft, even if the page ends right now.
    if (hasLostText()) void save();
    else timer ??= setTimeout(save, SAVE_DELAY_MS);
  });
  document.addEventListener('visibilitychange', () => {
    if (document.visibilityState === 'hidden' && hasChanged()) void save();
  });
}

const textsOf = ({ draftPrompts, steerDrafts, pendingSteers, rejectedSteers }: KeptTexts): KeptTexts => ({
  draftPrompts,
  steerDrafts,
  pendingSteers,
  rejectedSteers,
});

function hasChanged(): boolean {
  const texts = textsOf(coworkState());
  return Object.entries(texts).some(([name, value]) => value !== saved?.[name as keyof KeptTexts]);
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
  saved = textsOf(coworkState());
  try {
    await set(KEY, saved, committed);
    hasFailed = false;
  } catch (error) {
    // A full disk fails with every change; one line is enough.
    if (!hasFailed) logDiagnostic('warn', `unsent texts could not be kept: ${errorText(error)}.`);
    hasFailed = true;
  }
}

/** Leaves out what is damaged. */
function readableOf(kept: unknown): KeptTexts {
  const fields = isRecord(kept) ? kept : {};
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
