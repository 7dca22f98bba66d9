import fs from 'node:fs';
import path from 'node:path';
import { isDirectory } from '@main/ground/files';
import { COMPUTER_USE_VERSION } from '@shared/computerUse/kit';
import { parseJson, recordOf } from '@shared/json';
import { type ComputerUsePlace, isComputerUseKitSupportedPlatform } from './machine';

export interface ComputerUseRuntimePaths {
  rootDir: string;
  runtimePackageRoot: string;
  helperExePath: string;
  clientModulePath: string;
}

export interface ComputerUseRuntimeInspection {
  status: 'unsupported' | 'not_installed' | 'installed' | 'invalid';
  /** What is wrong. */
  missing: string[];
  /** Null unless it is installed. */
  paths: ComputerUseRuntimePaths | null;
}

const MANIFEST = 'runtime.json';

export const getComputerUseRuntimeBaseDir = ({ userData }: Pick<ComputerUsePlace, 'userData'>) =>
  path.join(userData, 'runtimes', 'computer-use');
export const getComputerUseRuntimeRoot = (place: Pick<ComputerUsePlace, 'userData'>) =>
  path.join(getComputerUseRuntimeBaseDir(place), 'win-x64', COMPUTER_USE_VERSION);

/** Says whether a directory holds a desktop runtime that can be used. Never throws. */
export function inspectComputerUseRuntime(
  place: Pick<ComputerUsePlace, 'platform' | 'arch' | 'userData'>,
  root = getComputerUseRuntimeRoot(place),
): ComputerUseRuntimeInspection {
  if (!isComputerUseKitSupportedPlatform(place)) return { status: 'unsupported', missing: [], paths: null };
  if (!isDirectory(root)) return { status: 'not_installed', missing: [root], paths: null };
  const manifest = readManifest(path.join(root, MANIFEST));
  const expected = { id: 'computer-use', version: COMPUTER_USE_VERSION, platform: 'win32', arch: 'x64' };
  const isExpected = Object.entries(expected).every(([name, value]) => manifest[name] === value);

  const members = [
    { name: 'runtimePackageRoot', isThere: isDirectory },
    { name: 'helper', isThere: isFile },
    { name: 'clientModule', isThere: isFile },
  ].map(member => ({ ...member, relative: relativePath(manifest[member.name]) }));
  const missing = [
    ...(isExpected ? [] : [MANIFEST]),
    ...members.flatMap(({ name, relative }) => (relative === undefined ? [`${MANIFEST}:${name}`] : [])),
    ...members.flatMap(({ relative, isThere }) =>
      relative === undefined || isThere(path.join(root, relative)) ? [] : [relative],
    ),
  ];
  if (missing.length > 0) return { status: 'invalid', missing, paths: null };
  const [runtimePackageRoot, helperExePath, clientModulePath] = members.map(member =>
    path.join(root, member.relative!),
  );
  const paths = {
    rootDir: root,
    runtimePackageRoot: runtimePackageRoot!,
    helperExePath: helperExePath!,
    clientModulePath: clientModulePath!,
  };
  return { status: 'installed', missing, paths };
}

const isFile = (file: string) => fs.statSync(file, { throwIfNoEntry: false })?.isFile() ?? false;

function readManifest(file: string): Record<string, unknown> {
  try {
    const manifest = parseJson(fs.readFileSync(file, 'utf8').replace(/^\uFEFF/, ''));
    return recordOf(manifest);
  } catch {
    return {};
  }
}

/** Returns undefined for a path that leads out of the runtime. */
function relativePath(value: unknown): string | undefined {
  if (typeof value !== 'string') return undefined;
  const text = value.trim().replaceAll('\\', '/');
  const parts = text.split('/').filter(Boolean);
  const leadsOut = path.posix.isAbsolute(text) || path.win32.isAbsolute(text) || /^[A-Za-z]:/.test(text);
  return parts.length === 0 || leadsOut || parts.some(part => part === '.' || part === '..')
    ? undefined
    : parts.join(path.sep);
}
