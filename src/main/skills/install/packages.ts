import fs from 'node:fs';
import path from 'node:path';
import { errorText } from '@shared/errorText';
import { isRecord, parseJson } from '@shared/json';
import { parseUrl } from '@shared/url';
import { t } from '../texts';
import type { SkillWorker } from '../worker/skillWorker';
import { runTool } from './runTool';

const SCOPED = /^@[\w-]+\/[\w.-]+(@[\w.^~>=<*-]+)?$/;
const UNSCOPED = /^[\w.-]+(@[\w.^~>=<*-]+)?$/;

/** Whether the text is the name of an npm package, with or without a version. */
export function isNpmPackageSpec(text: string): boolean {
  if (/^[./~]/.test(text) || parseUrl(text)) return false;
  return SCOPED.test(text) || UNSCOPED.test(text);
}

/** Returns the name without scope and version. */
export const packageNameOf = (spec: string) => /^(?:@[^/]+\/)?([^@]+)/.exec(spec)![1]!;

/** How to start npm or npx. The arguments come before its own. */
export interface PackageCommand {
  command: string;
  baseArgs: string[];
}

interface PackageTools {
  npm: PackageCommand;
  npx: PackageCommand;
  env: Record<string, string>;
  worker: SkillWorker;
}

/** Fetches a package without running its scripts, and returns its folder. */
export async function downloadNpmPackage(spec: string, folder: string, tools: PackageTools): Promise<string> {
  const { npm, env, worker } = tools;
  const args = [...npm.baseArgs, 'pack', spec, '--ignore-scripts', '--json'];
  const options = { cwd: folder, env: { ...env, COREPACK_ENABLE_DOWNLOAD_PROMPT: '0' } };
  let output: string;
  try {
    output = await runTool(npm.command, args, options);
  } catch (error) {
    throw new Error(`npm pack failed for "${spec}": ${errorText(error)}`);
  }
  const archive = fs.readdirSync(folder).find(name => name.endsWith('.tgz')) ?? namedArchive(folder, output);
  if (!archive) throw new Error(`npm pack produced no .tgz archive for "${spec}"`);

  const unpacked = path.join(folder, 'npm-extracted');
  try {
    await worker.run('unpackTar', [path.join(folder, archive), unpacked]);
  } catch (error) {
    throw new Error(`Failed to extract npm package: ${errorText(error)}`);
  }
  const folders = fs.readdirSync(unpacked, { withFileTypes: true }).filter(entry => entry.isDirectory());
  const top = folders.find(({ name }) => name === 'package') ?? folders[0];
  return top ? path.join(unpacked, top.name) : unpacked;
}

function namedArchive(folder: string, output: string): string | undefined {
  const records = [parseJson(output)].flat().filter(isRecord);
  const names = records.map(({ filename }) => filename).filter(name => typeof name === 'string');
  return names.find(name => path.basename(name) === name && fs.existsSync(path.join(folder, name)));
}

const SLUG = /^[A-Za-z0-9][\w.-]*$/;

/** Returns the name of a skill ("owner/slug" or "slug") from its address in the registry. */
export function parseClawhubUrl(text: string, clawHubUrl: string): string | undefined {
  const url = parseUrl(text);
  const home = parseUrl(clawHubUrl);
  if (!url || !home || url.host.replace(/^www\./, '') !== home.host.replace(/^www\./, '')) return undefined;
  const [first, second, third] = url.pathname.split('/').filter(Boolean);
  let name: (string | undefined)[];
  if (first === 'skills') name = third ? [second, third] : [second];
  else if (second === 'skills' && third) name = [first, third];
  else name = [second];
  // The name becomes an argument of a command.
  return name.every(part => part && SLUG.test(part)) ? name.join('/') : undefined;
}

/** Lets the registry's own tool install the skill into the folder. */
export async function downloadClawhubSkill(name: string, folder: string, { npx, env }: PackageTools): Promise<void> {
  fs.mkdirSync(folder, { recursive: true });
  const args = [...npx.baseArgs, 'clawhub@latest', 'install', name, '--dir', folder, '--no-input', '--force'];
  try {
    await runTool(npx.command, args, { cwd: folder, env });
  } catch (error) {
    const message = clean(errorText(error));
    if (/skill not found/i.test(message)) throw new Error(t('skillErrClawhubNotFound'));
    throw new Error(`${t('skillErrClawhubDownloadFailed')}\n${message}`);
  }
}

/** Removes terminal colours, and decodes characters one by one. */
function clean(message: string): string {
  return message
    .replace(/\x1b\[[\d;]*m/g, '')
    .replace(/%[0-9a-f]{2}/gi, code => {
      const character = Number.parseInt(code.slice(1), 16);
      return character < 0x80 ? String.fromCharCode(character) : code;
    })
    .trim();
}
