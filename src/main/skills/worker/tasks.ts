/*
 * Collects the file operations that a worker thread runs by name; their signatures form the type
 * that callers are checked against.
 */
import fs from 'node:fs';
import { cpRecursiveSync } from '@main/ground/copyTree';
import { unpackZip } from '@main/ground/unpackZip';
import { collectSkillDirsFromSource } from '../install/collect';
import { stageSkill } from '../install/stage';
import { unpackTar } from '../install/unpackTar';
import { type ScanNews, scanSkillFiles } from '../security/scanner';

/** Work on many files, which would hold up the main process. */
export const tasks = {
  unpackZip,
  unpackTar,
  collect: collectSkillDirsFromSource,
  stage: stageSkill,
  copy: cpRecursiveSync,
  // A missing directory is no error. If it is busy, the waits grow by 200 ms each time, up to 3
  // seconds in total.
  remove: (directory: string) => fs.rmSync(directory, { recursive: true, force: true, maxRetries: 5, retryDelay: 200 }),
  scan: (skillDir: string, tell: (news: ScanNews) => void) => scanSkillFiles(skillDir, tell),
};

export type Tasks = typeof tasks;
