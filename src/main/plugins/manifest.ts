/*
 * Reads manifests and versions of plug-ins, checking the type of each value, and prepares their
 * settings for display. configSchemaOf takes what readManifest returned and lets
 * generateHintsFromSchema fill the gaps in the hints. Hints are keyed by dotted paths such as
 * server.port, both in the manifest and in what is generated.
 */
import fs from 'node:fs';
import path from 'node:path';
import { readJsonFile } from '@main/ground/files';
import { isRecord, recordOf } from '@shared/json';
import { PLUGIN_MANIFEST } from '@shared/plugins/pluginId';
import type { ConfigUiHint, PluginConfigSchema } from '@shared/plugins/records';

/**
 * Even the id is optional: a manifest with a wrong or missing one is still returned, and the
 * caller has to check it.
 */
export interface PluginManifest {
  id?: string;
  name?: string;
  description?: string;
  configSchema?: Record<string, unknown>;
  uiHints?: Record<string, ConfigUiHint>;
}

const textOf = (value: unknown) => (typeof value === 'string' ? value : undefined);

/** Leaves out what has the wrong type: the window shows these texts, and one of another type would take it down. */
export function readManifest(directory: string): PluginManifest | null {
  const found = readJsonFile(path.join(directory, PLUGIN_MANIFEST));
  // Null means that there is no readable manifest, in contrast to one whose fields were all
  // dropped.
  if (!found) return null;
  const { id, name, description, configSchema, uiHints } = found;
  return {
    id: textOf(id),
    name: textOf(name),
    description: textOf(description),
    configSchema: isRecord(configSchema) ? configSchema : undefined,
    uiHints: readHints(uiHints),
  };
}

function readHints(value: unknown): Record<string, ConfigUiHint> {
  // An empty list drops a malformed hint without affecting the others. Only a literal true marks a
  // field as sensitive; a text such as "yes" doesn't.
  const hints = Object.entries(recordOf(value)).flatMap(([place, hint]) => {
    if (!isRecord(hint)) return [];
    const { label, order, sensitive, placeholder } = hint;
    const known: ConfigUiHint = {
      label: textOf(label),
      order: typeof order === 'number' ? order : undefined,
      sensitive: sensitive === true,
      placeholder: textOf(placeholder),
    };
    return [[place, known] as const];
  });
  return Object.fromEntries(hints);
}

/**
 * An empty version counts as none, so callers can supply their own with the ?? operator.
 */
export function readVersion(directory: string): string | undefined {
  const version = readJsonFile(path.join(directory, 'package.json'))?.version;
  return typeof version === 'string' && version ? version : undefined;
}

/**
 * Throws if the directory doesn't exist. Symbolic links are left out along with files, because a
 * directory entry reports the link itself and not its target.
 */
export function subdirectoriesOf(directory: string): string[] {
  return fs
    .readdirSync(directory, { withFileTypes: true })
    .filter(entry => entry.isDirectory() && !entry.name.startsWith('.'))
    .map(({ name }) => path.join(directory, name));
}

/** Returns undefined for a plug-in without settings. */
export function configSchemaOf({ configSchema, uiHints }: PluginManifest): PluginConfigSchema | undefined {
  if (!isRecord(configSchema) || !isRecord(configSchema.properties)) return undefined;
  // A schema with an empty properties object has nothing to set, so it counts as no settings.
  if (Object.keys(configSchema.properties).length === 0) return undefined;
  return { configSchema, uiHints: generateHintsFromSchema(configSchema, uiHints) };
}

/**
 * Matches anywhere in the name and ignores case, so apiKey, ACCESS_TOKEN and maxTokens all match.
 */
const SECRET_NAME = /key|secret|token|password/i;

/** Completes the hints: each field gets a label, and a secret one is marked. */
export function generateHintsFromSchema(
  schema: Record<string, unknown>,
  existing: Record<string, ConfigUiHint> = {},
  prefix = '',
): Record<string, ConfigUiHint> {
  // The copy keeps the caller's object unchanged, since the loop adds entries.
  let hints = { ...existing };
  // A schema without properties is itself read as the map of fields. configSchemaOf and the
  // recursion below both pass one that has them.
  for (const [name, property] of Object.entries(isRecord(schema.properties) ? schema.properties : schema)) {
    if (!isRecord(property)) continue;
    const { type, properties, default: preset } = property;
    const place = prefix + name;
    if (type === 'object' && isRecord(properties)) {
      // A hint that already exists is left as it is. The nested call receives all hints so far and
      // returns them with its own added, under the prefix "server." for a field named server.
      hints[place] ??= { label: humanizeKey(name) };
      hints = generateHintsFromSchema(property, hints, `${place}.`);
    } else if (type && type !== 'object') {
      // Fields without a type and objects without properties get no hint. Only undefined counts as
      // no default, so a default of false gives the placeholder "false".
      hints[place] ??= {
        label: humanizeKey(name),
        ...(SECRET_NAME.test(name) && { sensitive: true }),
        ...(preset !== undefined && { placeholder: String(preset) }),
      };
    }
  }
  return hints;
}

/**
 * Splits words at a change from lower to upper case and at _ or -, then capitalizes each: apiKey
 * becomes Api Key, and max_retry-count becomes Max Retry Count.
 */
const humanizeKey = (name: string) =>
  name
    .replace(/([a-z])([A-Z])/g, '$1 $2')
    .replace(/[_-]/g, ' ')
    .replace(/\b\w/g, letter => letter.toUpperCase());
