import fs from 'node:fs';
import path from 'node:path';
import { readJsonFile } from '@main/ground/files';
import { MAX_UNPACKED_BYTES, MAX_UNPACKED_ENTRIES } from '@main/ground/unpackZip';
import { SKILL_FILE_NAME } from '@shared/skills/folders';
import { t } from '../texts';
import { isInside } from './paths';

const VERSION_CONTROL = new Set(['.git', '.hg', '.svn']);

/**
 * Copies a skill, so that exactly what is scanned gets installed, whatever happens to the source. Links become what
 * they lead to if that lies in the source as well, and are left out otherwise. Returns false if nothing is left.
 */
export function stageSkill(skillDir: string, source: string, target: string): boolean {
  const boundary = fs.realpathSync(source);
  const isAllowed = (file: string) =>
    (file === boundary || isInside(boundary, file)) &&
    !path
      .relative(boundary, file)
      .split(path.sep)
      .some(part => VERSION_CONTROL.has(part));
  let entries = 0;
  let linkedBytes = 0;

  const copy = (from: string, to: string, parents: readonly string[], isLinked: boolean): void => {
    const stat = fs.lstatSync(from);
    if (stat.isSymbolicLink()) {
      const real = resolveLink(from);
      // A link to a folder around it would never end.
      if (real && isAllowed(real) && !parents.includes(real)) copy(real, to, parents, true);
      return;
    }
    if (++entries > MAX_UNPACKED_ENTRIES) throw new Error(t('skillErrTooLarge'));
    if (stat.isFile()) {
      // Many links to one large file would fill the disk.
      if (isLinked) linkedBytes += stat.size;
      if (linkedBytes > MAX_UNPACKED_BYTES) throw new Error(t('skillErrTooLarge'));
      fs.copyFileSync(from, to, fs.constants.COPYFILE_FICLONE);
    } else if (stat.isDirectory()) {
      fs.mkdirSync(to, { recursive: true });
      const names = fs.readdirSync(from).filter(name => !VERSION_CONTROL.has(name));
      for (const name of names) copy(path.join(from, name), path.join(to, name), [...parents, from], isLinked);
    }
  };

  copy(path.join(fs.realpathSync(path.dirname(skillDir)), path.basename(skillDir)), target, [], false);
  forgetRuntimeSource(target);
  return fs.statSync(path.join(target, SKILL_FILE_NAME), { throwIfNoEntry: false })?.isFile() ?? false;
}

function resolveLink(link: string): string | undefined {
  try {
    return fs.realpathSync(link);
  } catch {
    return undefined;
  }
}

/** Deleting the skill also deletes the directory that is named there, so it must not come from outside. */
function forgetRuntimeSource(skillDir: string): void {
  const file = path.join(skillDir, '_meta.json');
  const meta = readJsonFile(file);
  if (!meta || !('openclawSourceDir' in meta)) return;
  const { openclawSourceDir: _, ...others } = meta;
  fs.writeFileSync(file, `${JSON.stringify(others, null, 2)}\n`);
}
