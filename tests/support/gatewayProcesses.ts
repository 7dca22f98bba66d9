import fs from 'node:fs';

/** Process ids of the gateways that keep their state below a directory. What has ended and waits to be collected is none. */
export function listGatewayPids(directory: string): number[] {
  return fs
    .readdirSync('/proc')
    .filter(name => /^\d+$/.test(name) && isGatewayOf(directory, name))
    .map(Number);
}

function isGatewayOf(directory: string, pid: string): boolean {
  try {
    const command = fs.readFileSync(`/proc/${pid}/cmdline`, 'utf8');
    if (!command.includes('\0gateway\0--port\0')) return false;
    return fs.readFileSync(`/proc/${pid}/environ`, 'utf8').includes(`OPENCLAW_STATE_DIR=${directory}`);
  } catch {
    return false;
  }
}
