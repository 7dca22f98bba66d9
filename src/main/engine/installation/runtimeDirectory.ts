import fs from 'node:fs';
import path from 'node:path';
import { isDirectory, readJsonFile } from '@main/ground/files';

export const DEFAULT_OPENCLAW_VERSION = '2026.2.23';

/** The system, and the directories of the program and of the user's data. */
export interface ProgramPlace {
  platform: NodeJS.Platform;
  packaged: boolean;
  app: string;
  resources: string;
  userData: string;
}

export interface OpenClawRuntimeMetadata {
  root: string | null;
  version: string | null;
  /** The expected path, shown if the runtime is missing. */
  expectedPathHint: string;
}

const DEVELOPMENT_RUNTIME = path.join('vendor', 'openclaw-runtime', 'current');

export function listRuntimeRootCandidates(place: ProgramPlace): string[] {
  if (place.packaged) return [path.join(place.resources, 'dravik')];
  return [path.join(place.app, DEVELOPMENT_RUNTIME), path.join(process.cwd(), DEVELOPMENT_RUNTIME)];
}

export function readRuntimeVersion(root: string): string | null {
  const sources = ['package.json', 'node_modules/openclaw/package.json', 'runtime-build-info.json'];
  for (const source of sources) {
    const version = readJsonFile(path.join(root, source))?.version;
    if (typeof version === 'string' && version.trim()) return version.trim();
  }
  return null;
}

/** Checks the disk on every call, so that a restored runtime is found at once. */
export function resolveRuntimeMetadata(place: ProgramPlace): OpenClawRuntimeMetadata {
  const candidates = listRuntimeRootCandidates(place);
  const expectedPathHint = candidates[0]!;
  const found = candidates.find(isDirectory);
  if (!found) return { root: null, version: null, expectedPathHint };
  const root = resolveLinks(found);
  return { root, version: readRuntimeVersion(root) ?? DEFAULT_OPENCLAW_VERSION, expectedPathHint };
}

function resolveLinks(directory: string): string {
  try {
    return fs.realpathSync(directory);
  } catch {
    return directory;
  }
}
