import type { Shell } from '@shell/types';

export async function start(shell: Shell) {
  await shell.app.whenReady();
}
