/*
 * Turns the text rows of cowork_config into typed settings and back. Ordinary fields each have a
 * pair of conversions in SETTINGS, which getConfig and setConfig walk through, while the working
 * directory, the system prompt and the embedding key are handled apart. Text that can't be used
 * gives a default, and numbers out of range are clamped. The embedding key belongs in the
 * credentials, so a save first plans what to do with it and then carries that out in the same
 * transaction as the rows.
 */
import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { DEFAULT_CODING_OPTIMIZATION_ENABLED } from '@shared/cowork/constants';
import { CoworkMemoryGuardLevel } from '@shared/cowork/enums';
import type { CoworkConfig } from '@shared/cowork/records';
import { isRecord, parseJson } from '@shared/json';
import { isValueOf } from '@shared/valueOf';
import type { StoreContext } from './context';

const MIN_MEMORY_USER_MEMORIES_MAX_ITEMS = 1;
const MAX_MEMORY_USER_MEMORIES_MAX_ITEMS = 60;
const DEFAULT_MEMORY_USER_MEMORIES_MAX_ITEMS = 12;

const EMBEDDING_KEY = 'embeddingRemoteApiKey';
const EMBEDDING_KEY_REFERENCE = 'cowork-embedding-remote-api-key';

/** How a setting is converted from and to its row. */
interface Setting<Value> {
  /**
   * Undefined means that there is no row or that its value is null.
   */
  read(text: string | undefined): Value;
  write(value: Value): string;
}

const flag = (fallback: boolean): Setting<boolean> => ({
  read: text => parseBooleanConfig(text, fallback),
  write: value => (value ? '1' : '0'),
});

/**
 * Empty text counts as not set when it is read. Saving '' as dreamingFrequency stores '', but
 * getConfig then returns '0 3 * * *'.
 */
const text = (fallback: string): Setting<string> => ({ read: stored => stored || fallback, write: String });

/**
 * Ignores both the stored text and the given value, so a row with another value has no effect.
 */
const fixed = <Value extends string>(value: Value): Setting<Value> => ({ read: () => value, write: () => value });

/**
 * Each name is the field of the config and also the key of its row, so renaming one leaves the
 * stored value behind. The satisfies clause makes the compiler demand an entry for every field
 * that isn't a SpecialField.
 */
const SETTINGS = {
  // There is only one mode at present.
  executionMode: { read: () => 'local', write: String } satisfies Setting<'local'>,
  agentEngine: fixed('openclaw'),
  codingOptimizationEnabled: flag(DEFAULT_CODING_OPTIMIZATION_ENABLED),
  memoryEnabled: flag(true),
  memoryImplicitUpdateEnabled: flag(true),
  memoryLlmJudgeEnabled: flag(false),
  memoryGuardLevel: { read: normalizeMemoryGuardLevel, write: normalizeMemoryGuardLevel },
  memoryUserMemoriesMaxItems: {
    read: clampMemoryUserMemoriesMaxItems,
    // Clamped on the way in as well, so 100 is stored as '60' and NaN as '12'.
    write: (value: number) => String(clampMemoryUserMemoriesMaxItems(value)),
  },
  skipMissedJobs: flag(true),
  openClawHeartbeatEnabled: flag(true),
  embeddingEnabled: flag(false),
  embeddingProvider: text('openai'),
  embeddingModel: text(''),
  embeddingLocalModelPath: text(''),
  embeddingVectorWeight: {
    read: parseEmbeddingVectorWeight,
    write: (value: number) => String(parseEmbeddingVectorWeight(value)),
  },
  embeddingRemoteBaseUrl: text(''),
  dreamingEnabled: flag(false),
  dreamingFrequency: text('0 3 * * *'),
  dreamingModel: text(''),
  dreamingTimezone: text(''),
} satisfies { [Name in Exclude<keyof CoworkConfig, SpecialField>]: Setting<CoworkConfig[Name]> };

/** These fields depend on the machine, a file or the key store. */
type SpecialField = 'workingDirectory' | 'systemPrompt' | typeof EMBEDDING_KEY;

export function getConfig(store: StoreContext): CoworkConfig {
  const stored = new Map(
    store
      .getAll<{ key: string; value: string | null }>('SELECT key, value FROM cowork_config')
      .map(({ key, value }) => [key, value ?? undefined]),
  );
  // Settings without a row are converted too, from undefined, which is how the defaults get into
  // the result.
  const settings = Object.entries(SETTINGS).map(([name, setting]) => [name, setting.read(stored.get(name))]);
  return {
    ...Object.fromEntries(settings),
    workingDirectory: stored.get('workingDirectory') || getDefaultWorkingDirectory(store.homeDirectory),
    systemPrompt: getDefaultSystemPrompt(store.systemPromptFile),
    embeddingRemoteApiKey: readEmbeddingKey(store, stored.get(EMBEDDING_KEY)),
  };
}

/** Stores these fields. Fails before writing anything if the key can't be encrypted. */
export function setConfig(store: StoreContext, config: Partial<CoworkConfig>): void {
  // This only decides. The credentials are changed when the returned function runs below.
  const saveEmbeddingKey = planEmbeddingKey(store, config[EMBEDDING_KEY]);
  const now = Date.now();
  store.inTransaction(() => {
    if (config.workingDirectory !== undefined) upsertConfig(store, 'workingDirectory', config.workingDirectory, now);
    for (const [name, setting] of Object.entries(SETTINGS)) {
      const value = config[name as keyof typeof SETTINGS];
      // Only undefined leaves a row alone; false, 0 and '' are written.
      if (value !== undefined) upsertConfig(store, name, (setting as Setting<unknown>).write(value), now);
    }
    // Runs after the other rows, so an error in one of them stops the save before the credentials
    // are touched.
    if (saveEmbeddingKey()) upsertConfig(store, EMBEDDING_KEY, '', now);
  });
}

/** Returns the user's language. */
export function getAppLanguage(store: StoreContext): 'en' | 'zh' {
  const row = store.getOne<{ value: string | null }>("SELECT value FROM kv WHERE key = 'app_config'");
  const settings = parseJson(row?.value ?? '');
  // Anything but the exact 'en' gives 'zh', including 'EN', broken JSON and a missing row.
  return isRecord(settings) && settings.language === 'en' ? 'en' : 'zh';
}

function getDefaultWorkingDirectory(homeDirectory = os.homedir()): string {
  return path.join(homeDirectory, 'crubelai', 'project');
}

/**
 * Lives as long as the process and is shared by all stores in it, with the path as the key.
 */
const systemPrompts = new Map<string, string>();

/** The instructions for every agent. Read only once, so that they don't change during a session. */
function getDefaultSystemPrompt(file: string | undefined): string {
  if (!file) return '';
  let prompt = systemPrompts.get(file);
  // Compared with undefined because '' is a valid entry. A file that couldn't be read is
  // remembered as '' and not tried again.
  if (prompt === undefined) {
    prompt = readText(file);
    systemPrompts.set(file, prompt);
  }
  return prompt;
}

/**
 * Blanks and case don't matter, so ' No ' is false. An unknown word gives the fallback, which may
 * be true.
 */
function parseBooleanConfig(value: string | undefined, fallback: boolean): boolean {
  const word = (value ?? '').trim().toLowerCase();
  if (['1', 'true', 'yes', 'on'].includes(word)) return true;
  if (['0', 'false', 'no', 'off'].includes(word)) return false;
  return fallback;
}

function normalizeMemoryGuardLevel(value: unknown): CoworkMemoryGuardLevel {
  return isValueOf(CoworkMemoryGuardLevel, value) ? value : CoworkMemoryGuardLevel.Strict;
}

/**
 * Floors before it clamps: 7.9 gives 7, and 0.5 gives 0 and then 1. A missing value gives the
 * default, not the minimum.
 */
export function clampMemoryUserMemoriesMaxItems(value: string | number | undefined): number {
  const count = parseNumber(value);
  if (count === undefined) return DEFAULT_MEMORY_USER_MEMORIES_MAX_ITEMS;
  return Math.min(MAX_MEMORY_USER_MEMORIES_MAX_ITEMS, Math.max(MIN_MEMORY_USER_MEMORIES_MAX_ITEMS, Math.floor(count)));
}

function parseEmbeddingVectorWeight(value: string | number | undefined): number {
  const weight = parseNumber(value);
  return weight === undefined ? 0.7 : Math.min(1, Math.max(0, weight));
}

/**
 * Decides how to store the key, and returns a function that does it. That function returns true if the plain text from
 * earlier versions has to be removed. A key that can't be decrypted looks empty, so saving an empty one leaves it
 * unchanged.
 */
function planEmbeddingKey(store: StoreContext, given: string | undefined): () => boolean {
  // No key given means no change. Only an empty text asks for removal.
  if (given === undefined) return () => false;
  const { credentials } = store;
  const key = given.trim();
  const row = store.getOne<{ value: string | null }>('SELECT value FROM cowork_config WHERE key = ?', [EMBEDDING_KEY]);
  const isInPlainText = !credentials?.get(EMBEDDING_KEY_REFERENCE) && Boolean(row?.value);
  const isUnchanged = key === readEmbeddingKey(store, row?.value).trim();
  // An equal key needs no work, unless it still lies in the row and can be encrypted now. Then
  // saving it again moves it into the credentials.
  if (isUnchanged && !(isInPlainText && credentials?.isAvailable())) return () => false;
  // Removing a key needs no encryption, so it goes through even where a new key would be refused.
  if (!key) {
    return () => {
      credentials?.delete(EMBEDDING_KEY_REFERENCE);
      return true;
    };
  }
  // A new key is refused rather than written to the row as plain text.
  if (!credentials?.isAvailable()) throw new Error('Operating-system credential encryption is unavailable.');
  return () => {
    credentials.set(EMBEDDING_KEY_REFERENCE, key);
    return true;
  };
}

/**
 * The credential wins over the row, which matters only while there is no readable credential.
 */
function readEmbeddingKey(store: StoreContext, row: string | null | undefined): string {
  return store.credentials?.get(EMBEDDING_KEY_REFERENCE) ?? row ?? '';
}

/**
 * Relies on key being unique in the table, so that a second save updates the row instead of adding
 * one.
 */
function upsertConfig(store: StoreContext, key: string, value: string, now: number): void {
  store.run(
    `INSERT INTO cowork_config (key, value, updated_at) VALUES (?, ?, ?)
     ON CONFLICT(key) DO UPDATE SET value = excluded.value, updated_at = excluded.updated_at`,
    [key, value, now],
  );
}

/**
 * Blank text is sorted out first, because Number('') is 0 and would pass as a real value. NaN and
 * Infinity are dropped too, so the callers clamp finite numbers only.
 */
function parseNumber(value: string | number | undefined): number | undefined {
  if (value === undefined || String(value).trim() === '') return undefined;
  const number = Number(value);
  return Number.isFinite(number) ? number : undefined;
}

/**
 * A missing or unreadable file counts as empty text, so getConfig doesn't fail because of it.
 */
function readText(file: string): string {
  try {
    return fs.readFileSync(file, 'utf8');
  } catch {
    return '';
  }
}
