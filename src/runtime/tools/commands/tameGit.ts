/*
 * Finds the git calls in a command and asks each repository concerned which programs its settings
 * name. From the answers comes either an environment for the command or a refusal, never both; a
 * command without git calls gets neither.
 */
import { execFile } from 'node:child_process';
import { resolve } from 'node:path';
import { promisify } from 'node:util';
import { environmentWithoutGitPrograms, findGitPrograms } from '@shared/cowork/planMode/gitPrograms';
import { listGitCalls, showsConvertedDifferences } from '@shared/cowork/planMode/readOnlyCommands';
import { errorText } from '@shared/errorText';

const TIMEOUT_MS = 5_000;

/**
 * In a read-only run, prevents git from starting programs that are configured in the repository. Returns the
 * environment for the command, or why it can't run.
 */
export async function tameGit(
  command: string,
  cwd: string,
): Promise<{ env?: Record<string, string>; refusal?: string }> {
  const calls = listGitCalls(command);
  if (calls.length === 0) return {};
  try {
    // Each call is looked up in the directory it would run in, starting from `cwd`. The results
    // keep the order of `calls`, which the check below relies on when it pairs them by index.
    const repositories = await Promise.all(
      calls.map(({ directories }) => findGitPrograms(gitIn(resolve(cwd, ...directories)))),
    );
    const isConverted = calls.some(
      (call, index) => repositories[index]!.showDifferences && showsConvertedDifferences(call),
    );
    if (isConverted) {
      return {
        refusal:
          'Not run: this repository names programs of its own to show differences. ' +
          'Call git diff, show and log with --no-ext-diff --no-textconv, git blame with --no-textconv, ' +
          'and git status without -v.',
      };
    }
    return { env: environmentWithoutGitPrograms(repositories) };
  } catch (error) {
    // Any error refuses the command, also a git that takes longer than 5 s: with unknown settings
    // it must not run.
    return { refusal: `Not run: the settings of the repository could not be read: ${errorText(error)}` };
  }
}

const gitIn =
  (cwd: string) =>
  async (...args: string[]) =>
    (await promisify(execFile)('git', args, { cwd, timeout: TIMEOUT_MS, windowsHide: true })).stdout;
