import { readdirSync, readFileSync } from 'node:fs';

/** How long all threads of the process have worked, in ms. Only Linux tells it. */
export function processorTime({ pid }) {
  const times = readdirSync(`/proc/${pid}/task`).map(
    thread => readFileSync(`/proc/${pid}/task/${thread}/schedstat`, 'utf8').split(' ')[0],
  );
  return times.reduce((sum, time) => sum + Number(time) / 1e6, 0);
}
