import { once } from 'node:events';
import { spawnBound } from './system';

/** Starts a virtual screen. With these variables, the program shows its window there. */
export async function startScreen() {
  const server = spawnBound('Xvfb', ['-noreset', '-displayfd', '3'], { stdio: ['ignore', 'ignore', 'ignore', 'pipe'] });
  const [number] = await once(server.stdio[3]!, 'data');
  return {
    env: { DISPLAY: `:${String(number).trim()}`, CRUBELAI_HEADLESS: '' },
    stop: () => void server.kill(),
  };
}
