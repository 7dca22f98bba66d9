// What an account costs those who don't use it: a prompt to a model of the user's own while signed in, and a start while
// the account service does not answer. Against the same without an account.
import { once } from 'node:events';
import { createServer } from 'node:net';
import { compare, timed } from './support/compare.mjs';
import { loadSources } from './support/sources.mjs';

const { startServices, TaskRoom } = await loadSources(`
  export { startServices } from '@support/services';
  export { TaskRoom } from '@support/taskRoom';
`);

/**
 * Opens two rooms on the same services and the same server address, and lets just one of them
 * exchange a sign-in code, so the account is what differs between the two sides.
 */
async function measurePrompt() {
  const services = await startServices();
  // Filled before the signed-in page calls getModels, so that the page learns of 50 models besides
  // the user's own.
  services.account.models = Array.from({ length: 50 }, (_, index) => ({
    modelId: `m${index}`,
    modelName: `M ${index}`,
  }));
  const openRoom = async env => {
    const room = await TaskRoom.open({ env });
    room.model.play('Yes.');
    const sessionId = await room.start('Are you there?');
    await room.ended(sessionId);
    return { room, sessionId };
  };
  const { VUDIZIZAD_SERVER_API_URL } = services.env;
  const signedIn = await openRoom({ VUDIZIZAD_SERVER_API_URL });
  await signedIn.room.workbench.page.evaluate(async code => {
    await window.desktopBridge.auth.exchange(code);
    await window.desktopBridge.auth.getModels();
  }, services.account.createCode());
  const signedOut = await openRoom({ VUDIZIZAD_SERVER_API_URL });

  const ask = async ({ room, sessionId }) => {
    room.model.play('Yes.');
    // Asked for before the prompt is sent, so the request can't slip by unseen. With one request
    // already recorded, this waits for number 2.
    const arrived = room.model.requested(room.model.requests.length + 1);
    const time = await timed(() => Promise.all([arrived, room.say(sessionId, 'Are you there?')]));
    // Outside the measured time: the answer has to finish before the next round speaks in the same
    // session.
    await room.ended(sessionId);
    return time;
  };
  await compare({
    name: "prompt to a model of the user's own, signed in with 50 others",
    limit: 1.05,
    rounds: 41,
    ours: () => ask(signedIn),
    bare: () => ask(signedOut),
  });
  for (const { room } of [signedIn, signedOut]) await room.close();
  await services.stop();
}

async function measureStart() {
  // Accepts connections and never writes to them. A request to it hangs, where a closed port would
  // refuse it at once and the start would have nothing to wait for.
  const silent = createServer(() => {}).listen(0, '127.0.0.1');
  await once(silent, 'listening');
  const prepare = async env => {
    const room = await TaskRoom.open({ env });
    await room.workbench.page.evaluate(() => window.desktopBridge.store.set('privacy_agreed', true));
    return room;
  };
  const withService = await prepare({ VUDIZIZAD_SERVER_API_URL: `http://127.0.0.1:${silent.address().port}` });
  const without = await prepare({});
  const start = async ({ workbench }) => {
    // Stopping is not part of the time. The clock runs from the start of the workbench until a
    // text area that is not disabled is on the page.
    await workbench.stop();
    return timed(async () => {
      await workbench.start();
      await workbench.page.waitForSelector('textarea:not(:disabled)');
    });
  };
  await compare({
    name: 'start to a usable composer, the account service out of reach',
    limit: 1.1,
    rounds: 9,
    ours: () => start(withService),
    bare: () => start(without),
  });
  for (const room of [withService, without]) await room.close();
  silent.close();
}

await measurePrompt();
await measureStart();
// Ends the process outright: silent.close() stops new connections, but those still open would keep
// Node running.
process.exit();
