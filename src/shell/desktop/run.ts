import { execFile, spawn } from 'node:child_process';

/** The output of a tool, or why it failed. */
export type Outcome = { ok: true; output: string } | { ok: false; reason: string };

/** Waits for a tool that ends by itself. The variables are added to its environment. */
export function runTool(command: string, args: string[], variables: Record<string, string> = {}): Promise<Outcome> {
  const options = { env: { ...process.env, ...variables }, timeout: 10_000, windowsHide: true };
  return new Promise(resolve => {
    execFile(command, args, options, (error, stdout, stderr) => {
      if (error) resolve({ ok: false, reason: stderr.trim() || error.message });
      else resolve({ ok: true, output: stdout });
    });
  });
}

/** Starts a program that may keep running. If it still runs after a moment, it counts as opened. */
export function startTool(command: string, args: string[], patience = 2_000): Promise<Outcome> {
  return new Promise(resolve => {
    const child = spawn(command, args, { detached: true, stdio: ['ignore', 'ignore', 'pipe'], windowsHide: true });
    let complaint = '';
    child.stderr.on('data', data => {
      if (complaint.length < 1_000) complaint += data;
    });
    const opened = () => {
      child.unref();
      (child.stderr as unknown as { unref(): void }).unref();
      resolve({ ok: true, output: '' });
    };
    const timer = setTimeout(opened, patience);
    child.on('error', error => {
      clearTimeout(timer);
      resolve({ ok: false, reason: error.message });
    });
    child.on('exit', code => {
      clearTimeout(timer);
      if (code === 0) resolve({ ok: true, output: '' });
      // Earlier lines are about other attempts of the same tool.
      else resolve({ ok: false, reason: complaint.trim().split('\n').at(-1) || `${command} ended with code ${code}.` });
    });
  });
}
