/*
 * Runs a skill manager with its real store and worker in a fresh temporary folder, while the
 * settings live in a map. The worker script is built before the worker is created, and the manager
 * then gets both store and worker. Tests reach files by paths relative to the folder, and end with
 * `close`, which is the only step that removes it.
 */
import { execFileSync } from 'node:child_process';
import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { SkillManager, type SkillManagerDeps } from '@main/skills/skillManager';
import { SkillStore } from '@main/skills/store/skillStore';
import { SkillWorker } from '@main/skills/worker/skillWorker';

const SCRIPT = 'dist/skillWorker.cjs';

/** The skills of a user in a folder of their own, with the real worker thread. */
export function createSkillRoom(deps: Partial<SkillManagerDeps> = {}) {
  // Blocks until the build ends; a failed build throws here, without its output. The script paths
  // are relative, so the tests have to run from the repository root.
  execFileSync(process.execPath, ['scripts/build.mjs', 'skillWorker'], { stdio: 'ignore' });
  const folder = fs.mkdtempSync(path.join(os.tmpdir(), 'skills-'));
  const at = (...names: string[]) => path.join(folder, ...names);
  for (const name of ['temp', 'home', 'sources', 'bundled']) fs.mkdirSync(at(name));

  const values = new Map<string, unknown>();
  const store = new SkillStore({
    getStore: () => ({ get: key => values.get(key), set: (key, value) => values.set(key, value) }),
    userData: at('data'),
    bundledRoot: at('bundled'),
    isComputerUseKitInstalled: () => false,
  });
  const worker = new SkillWorker(path.resolve(SCRIPT));
  let changes = 0;
  const skills = new SkillManager({
    store,
    worker,
    temp: at('temp'),
    fetch,
    buildSkillEnv: async () => ({ PATH: process.env.PATH ?? '', HOME: at('home') }),
    findGit: async env => ({ command: 'git', env }),
    resolveNodePackageCliCommand: name => ({ command: name, baseArgs: [] }),
    getClawHubUrl: () => 'https://clawhub.invalid',
    // Counts only while `deps` brings no `publishChange` of its own, since `deps` is spread last.
    publishChange: () => changes++,
    ...deps,
  });

  return {
    at,
    skills,
    store,
    worker,
    /** Writes a file and the folders around it. */
    write(file: string, text: string | Buffer) {
      fs.mkdirSync(path.dirname(at(file)), { recursive: true });
      fs.writeFileSync(at(file), text);
    },
    read: (file: string) => fs.readFileSync(at(file), 'utf8'),
    /** The names of all installed skills. */
    ids: () => store.listSkills().map(({ id }) => id),
    // A function, because a plain number would stay at its value from the time of the return.
    changes: () => changes,
    async close() {
      // Whatever may still use the folder ends before the folder is deleted.
      skills.stopWatching();
      skills.installer.dispose();
      await worker.dispose();
      fs.rmSync(folder, { recursive: true, force: true });
    },
  };
}
