import { execFile, spawn } from 'node:child_process';

/** How a system tool ended; what it printed when it ended well. */
export type Outcome = { ok: true; output: string } | { ok: false; reason: string };

/** Runs a tool that ends by itself, with these variables beside its environment. */
export function runTool(command: string, args: string[], variables: Record<string, string> = {}): Promise<Outcome> {
  const options = { env: { ...process.env, ...variables }, timeout: 10_000, windowsHide: true };
  return new Promise(resolve => {
    execFile(command, args, options, (error, stdout, stderr) => {
      if (error) resolve({ ok: false, reason: stderr.trim() || error.message });
      else resolve({ ok: true, output: stdout });
    });
  });
}

/** Starts a program that may stay. One that still runs after a while has opened. */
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
      // The lines before the last tell of ways that were tried.
      else resolve({ ok: false, reason: complaint.trim().split('\n').at(-1) || `${command} ended with code ${code}.` });
    });
  });
}
