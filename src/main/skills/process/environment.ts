/*
 * Prepares the variables that skills run with and finds the git program to use. Outside Windows
 * git is simply called by name. On Windows the search path, known folders and the shipped copy are
 * considered, and the folders of the git that was found are added to the environment that is
 * returned.
 */
import fs from 'node:fs';
import { runProgram } from '@main/ground/runProgram';
import { shippedGitRoot } from '@main/ground/windowsGit';
import type { Shell } from '@shell/types';
import { gitFolders, resolveWindowsGitExecutable } from '../install/git';
import type { SkillNeighbours } from '../types';

type Env = Record<string, string>;

/** Returns the environment that skills and their installation run in, and finds git for it. */
export function createSkillEnvironment(
  { paths, packaged }: Pick<Shell['app'], 'paths' | 'packaged'>,
  environment: SkillNeighbours['engine']['environment'],
) {
  return {
    async buildSkillEnv(): Promise<Env> {
      const env = await environment.getNodeToolEnv();
      env.HOME ||= paths.home;
      // Must follow the line above, because it copies `HOME`, which may have just been filled in.
      if (process.platform === 'win32') env.USERPROFILE ||= env.HOME;
      return env;
    },

    async findGit(env: Env): Promise<{ command: string; env: Env }> {
      if (process.platform !== 'win32') return { command: 'git', env };
      const shipped = shippedGitRoot({ ...paths, packaged });
      // If `where` can't be run or takes too long, the search goes on without its hits.
      const found = await runProgram('where', ['git'], { env, timeoutMs: 5_000 }).catch(() => undefined);
      // Trimming also removes the carriage return that Windows puts before each line break.
      const onPath = found?.stdout.split('\n').map(line => line.trim()) ?? [];
      const command = resolveWindowsGitExecutable({ env, exists: fs.existsSync, onPath, shipped });
      if (!command) return { command: 'git', env };
      const folders = [env.PATH, ...gitFolders(command, fs.existsSync)];
      // The user's own search path stays in front. A copy is returned, so the caller's `env` does
      // not change.
      return { command, env: { ...env, PATH: folders.filter(Boolean).join(';') } };
    },
  };
}
