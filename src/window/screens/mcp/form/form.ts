/*
 * Turns stored servers and catalogue entries into editable text fields, and checked fields back
 * into the input for a save. toForm fills the form, and checkForm trims and checks what the user
 * made of it, then returns either an input or a refusal. In between, maps are lists of rows, which
 * lets a row stay unnamed while it is being typed.
 */
import type { McpServerInput, McpServerRecord, McpTransportType } from '@shared/mcp/records';
import { McpUrlValidationError, normalizeMcpServerUrlInput } from '@shared/mcp/serverUrl';
import type { McpRegistryEntry } from '@window/services/mcp';
import type { TextKey } from '@window/texts';
import { describeEntry } from '../describe';

export interface Row {
  key: string;
  value: string;
  isRequired?: boolean;
}

export interface McpForm {
  name: string;
  description: string;
  transportType: McpTransportType;
  command: string;
  /** One argument per line. */
  args: string;
  env: Row[];
  url: string;
  headers: Row[];
}

const EMPTY_FORM: McpForm = {
  name: '',
  description: '',
  transportType: 'stdio',
  command: '',
  args: '',
  env: [],
  url: '',
  headers: [],
};

/**
 * A missing map gives no rows. With { A: '1', B: '2' } and ['A'], only A comes out required.
 */
const rowsOf = (map: Record<string, string> = {}, required: string[] = []): Row[] =>
  Object.entries(map).map(([key, value]) => ({ key, value, isRequired: required.includes(key) }));

/** The fields of an existing server, else those that an entry of the catalogue suggests. */
export function toForm(server?: McpServerRecord, entry?: McpRegistryEntry): McpForm {
  // A saved server wins over the entry, which then only tells which variables are required.
  if (server) {
    const { name, description, transportType, command = '', args = [], url = '' } = server;
    const env = rowsOf(server.env, entry?.requiredEnvKeys);
    return {
      name,
      description,
      transportType,
      command,
      args: args.join('\n'),
      env,
      url,
      headers: rowsOf(server.headers),
    };
  }
  // Hands out the shared constant itself, so callers must copy it rather than change it.
  if (!entry) return EMPTY_FORM;
  const { name, transportType, command, defaultArgs, argPlaceholders = [] } = entry;
  return {
    ...EMPTY_FORM,
    name,
    transportType,
    command,
    description: describeEntry(entry),
    args: [...defaultArgs, ...argPlaceholders].join('\n'),
    env: [
      ...(entry.requiredEnvKeys ?? []).map(key => ({ key, value: '', isRequired: true })),
      ...(entry.optionalEnvKeys ?? []).map(key => ({ key, value: '' })),
    ],
  };
}

/**
 * Spaces alone count as no value. An optional row is never missing.
 */
export const isMissing = ({ isRequired, value }: Row) => isRequired === true && !value.trim();

export type FormCheck =
  | { ok: true; input: McpServerInput }
  /** Without a text, the marked rows say what is missing. */
  | { ok: false; error?: TextKey };

/** `otherNames` are the names that are taken. */
export function checkForm(form: McpForm, otherNames: string[], entry?: McpRegistryEntry): FormCheck {
  const { transportType } = form;
  const name = form.name.trim();
  const command = form.command.trim();
  if (!name) return { ok: false, error: 'mcpNameRequired' };
  // The match is exact, after trimming. While a server is edited, its own name must not be among
  // otherNames, or keeping that name would be refused.
  if (otherNames.includes(name)) return { ok: false, error: 'mcpNameExists' };
  const base = {
    name,
    description: form.description.trim(),
    transportType,
    ...(entry && { isBuiltIn: true, registryId: entry.id }),
  };
  if (transportType === 'stdio') {
    if (!command) return { ok: false, error: 'mcpCommandRequired' };
    if (form.env.some(isMissing)) return { ok: false };
    // A blank line becomes an empty array, which flatMap drops: the lines "-y", "" and " pkg "
    // give ['-y', 'pkg'].
    const args = form.args.split('\n').flatMap(line => line.trim() || []);
    return { ok: true, input: { ...base, command, args, env: toMap(form.env) } };
  }
  if (!form.url.trim()) return { ok: false, error: 'mcpUrlRequired' };
  const address = normalizeMcpServerUrlInput(form.url);
  if (!address.ok) {
    return { ok: false, error: address.error === McpUrlValidationError.Multiple ? 'mcpUrlMultiple' : 'mcpUrlInvalid' };
  }
  return { ok: true, input: { ...base, url: address.url, headers: toMap(form.headers) } };
}

/**
 * Drops rows with a blank name, even if they hold a value. Values stay as typed, and of two equal
 * names the later row wins.
 */
const toMap = (rows: Row[]) =>
  Object.fromEntries(rows.flatMap(({ key, value }) => (key.trim() ? [[key.trim(), value]] : [])));
