import { spawn } from 'node:child_process';

const TIMEOUT_MS = 5000;
const OUTPUT_MAX_CHARS = 1_000_000;

/** `printenv` works in every shell. In some, `$PATH` is a list. */
const COMMAND = 'printf __PATH__=; printenv PATH';

/** Asks the login shell for its `PATH`. Profile scripts can print anything and may never end. */
export function askLoginShellPath(env: Record<string, string>): Promise<string | null> {
  return new Promise(resolve => {
    const shell = spawn(env.SHELL || '/bin/bash', ['-lc', COMMAND], {
      env,
      stdio: ['ignore', 'pipe', 'ignore'],
      // In its own process group, so that processes started by a profile script end with it.
      detached: true,
    });
    let output = '';
    const answer = () => {
      clearTimeout(timer);
      shell.stdout.destroy();
      resolve(output.match(/__PATH__=(.+)/)?.[1]?.trim() || null);
    };
    const giveUp = () => {
      if (shell.pid !== undefined) killGroup(shell.pid);
      answer();
    };
    const timer = setTimeout(giveUp, TIMEOUT_MS);
    shell.stdout.setEncoding('utf8').on('data', (chunk: string) => {
      output += chunk;
      // Don't wait for the end of the output: a background process may keep it open.
      if (/__PATH__=.+\n/.test(output)) answer();
      else if (output.length > OUTPUT_MAX_CHARS) giveUp();
    });
    shell.once('close', answer);
    shell.once('error', error => {
      console.warn('[coworkUtil] login shell could not be asked for its PATH:', error);
      answer();
    });
  });
}

function killGroup(pid: number): void {
  try {
    process.kill(-pid, 'SIGKILL');
  } catch {
    // Already ended.
  }
}
