/*
 * Reads and writes single files of an agent's workspace by name, and supplies a default
 * IDENTITY.md where there is none.
 */
import { atomicWriteFile } from '@main/ground/files';
import { readFileBeforeWrite } from '../files';
import { resolveBootstrapFilePath } from './paths';

const DEFAULT_IDENTITY = `You are the agent of Kelvra Vorlo Code.
You work on the user's own machine, as a careful colleague would: look first, then act, then say what you did.
Answer in the language the user writes in.
`;

/** Returns an empty text for a missing file. */
export const readBootstrapFile = (workspace: string, name: string) =>
  readFileBeforeWrite(resolveBootstrapFilePath(workspace, name));

/**
 * Replaces the whole file even if the text is the same, and adds no line break at the end.
 */
export function writeBootstrapFile(workspace: string, name: string, text: string) {
  const file = resolveBootstrapFilePath(workspace, name);
  atomicWriteFile(file, text);
  console.info(`[OpenClawMemory] writeBootstrapFile: wrote ${name}, ${text.length} characters`, file);
}

/** Creates a default identity. An existing one stays. */
export function ensureDefaultIdentity(workspace: string) {
  const file = resolveBootstrapFilePath(workspace, 'IDENTITY.md');
  // A file with nothing but white space counts as missing and gets the default.
  if (readFileBeforeWrite(file).trim()) return;
  atomicWriteFile(file, DEFAULT_IDENTITY);
  console.info('[OpenClawMemory] ensureDefaultIdentity: wrote default IDENTITY.md to', file);
}
