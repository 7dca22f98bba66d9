import { parentPort, workerData } from 'node:worker_threads';
import { getQuickJS } from '@tootallnate/quickjs-emscripten';
import { createPacResolver } from 'pac-resolver';
import type { Answer, Question } from './proxyFile';

/** The script comes from outside. It has an interpreter to itself, and a thread, since it may never return. */
const findProxy = getQuickJS().then(interpreter => createPacResolver(interpreter, workerData as string));

parentPort!.on('message', async ([id, url]: Question) => {
  const answer: Answer = await findProxy
    .then(find => find(url))
    .then(
      rules => [id, rules],
      error => [id, undefined, (error as Error).message],
    );
  parentPort!.postMessage(answer);
});
