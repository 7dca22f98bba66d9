// Long conversations: an answer that grows, a turn of many tool calls, large results. Each against its plain form.
import { longAnswer } from './support/answer.mjs';
import { compare } from './support/compare.mjs';
import { openConversationPage } from './support/page.mjs';

const { page, close } = await openConversationPage();
const session = await page.createCDPSession();
await session.send('Performance.enable');

/** Script, style and layout of the page, in milliseconds. */
async function busy() {
  // The browser gives these durations as totals in seconds since measuring began. They are turned
  // into milliseconds here, and mean something just as a difference of two readings.
  const { metrics } = await session.send('Performance.getMetrics');
  return metrics
    .filter(({ name }) => ['ScriptDuration', 'LayoutDuration', 'RecalcStyleDuration'].includes(name))
    .reduce((sum, { value }) => sum + value * 1000, 0);
}

/**
 * Reads the totals before and after: 120 ms and then 450 ms give a cost of 330 ms. Waiting for a
 * frame adds nothing by itself, as idle time isn't in the totals. `run` is sent to the page as
 * source, so it can't use variables from this file; what it needs comes through `args`.
 */
async function costOf(run, ...args) {
  const before = await busy();
  await page.evaluate(run, ...args);
  return (await busy()) - before;
}

const answer = longAnswer(60_000);

// Once, so that both find the chunks for code and math loaded.
await page.evaluate(async text => {
  await conversation.draw(text);
  await new Promise(resolve => setTimeout(resolve, 1000));
  conversation.close();
}, answer);

await compare({
  name: 'a 60,000-character answer in 300 updates, drawn once',
  limit: 3,
  ours: () =>
    costOf(async text => {
      // 60,000 characters in steps of 200 make 300 updates. The second argument is true until the
      // last one, where `end` equals the length. This needs a length that is a multiple of 200:
      // with any other, the loop would stop short and never draw the answer as finished.
      for (let end = 200; end <= text.length; end += 200) {
        await conversation.draw(text.slice(0, end), end < text.length);
      }
      conversation.close();
    }, answer),
  bare: () =>
    costOf(async text => {
      await conversation.draw(text);
      conversation.close();
    }, answer),
});

/**
 * Opens a turn with `count` pairs of call and result, joined by their toolUseId, followed by an
 * empty answer that is still streaming. Opening it and the 300 ms after it are outside the cost,
 * so what is measured is the updates alone.
 */
async function updateAfterCalls(count) {
  await page.evaluate(async count => {
    const message = (id, type, content, metadata) => ({ id, type, content, metadata, timestamp: Date.now() });
    const calls = Array.from({ length: count }, (_, index) => [
      message(`call-${index}`, 'tool_use', '', {
        toolName: 'exec',
        toolUseId: `${index}`,
        toolInput: { command: `make part-${index}` },
      }),
      message(`result-${index}`, 'tool_result', 'done', { toolUseId: `${index}` }),
    ]);
    const answer = message('answer', 'assistant', '', { isStreaming: true });
    await conversation.open([message('question', 'user', 'Build it.'), ...calls.flat(), answer], { isStreaming: true });
    await new Promise(resolve => setTimeout(resolve, 300));
  }, count);
  const cost = await costOf(async text => {
    for (let update = 1; update <= 100; update++) {
      // The answer grows by 10 characters each time, up to 1,000. Waiting for a frame after each
      // update has it drawn by itself; otherwise several could be merged into one drawing and look
      // cheaper.
      conversation.update('answer', text.slice(0, update * 10));
      await conversation.frame();
    }
  }, answer);
  await page.evaluate(() => conversation.close());
  // The mean of the 100 updates.
  return cost / 100;
}

// Compares the same updates behind 1,000 calls and behind 10, so it shows whether the cost of one
// update grows with what stands above it.
await compare({
  name: 'one update in a turn of 1,000 tool calls, of 10',
  limit: 1.5,
  ours: () => updateAfterCalls(1000),
  bare: () => updateAfterCalls(10),
});

/** Milliseconds until the rail of so many turns is painted, beside the same messages. */
const drawRail = turns => () =>
  page.evaluate(async turns => {
    const { actions, store, frame } = conversation;
    // Two entries a turn, with questions at even positions and answers at odd ones.
    const items = Array.from({ length: turns * 2 }, (_, position) => ({
      messageId: `rail-${position}`,
      type: position % 2 ? 'assistant' : 'user',
      sequence: position + 1,
      messageOffset: position,
      timestamp: position,
      preview: `What is said in message ${position}`,
      contentLen: 100,
    }));
    // Both sides open one single message, so the number of entries in the rail is what differs.
    await conversation.open([{ id: 'one', type: 'user', content: 'Hello', timestamp: 1 }]);
    await frame();
    const started = performance.now();
    store.dispatch(actions.setMessageRailIndex({ sessionId: 'session', items }));
    // Waits for the label of the last question. 50 turns give positions 0 to 99, and the last even
    // one is 98, which is `turns * 2 - 2`. The frame after the loop lets the browser paint what
    // was found.
    while (!document.querySelector(`[aria-label="What is said in message ${turns * 2 - 2}"]`)) await frame();
    await frame();
    const drawn = performance.now() - started;
    conversation.close();
    return drawn;
  }, turns);

await compare({
  name: 'the rail of 5,000 turns, of 50',
  limit: 1.5,
  rounds: 21,
  ours: drawRail(5000),
  bare: drawRail(50),
});

/**
 * The growth of the page's heap in MB through `fill`. Garbage is collected before both readings,
 * so just what is still reachable counts: 40 before and 92 after give 52. The conversation is
 * closed and `texts` deleted after the second reading, so the next round doesn't start with this
 * one's data.
 */
async function heapWith(fill) {
  const used = async () => {
    await session.send('HeapProfiler.collectGarbage');
    return (await session.send('Runtime.getHeapUsage')).usedSize / 1024 / 1024;
  };
  await page.evaluate(() => conversation.open([]));
  const before = await used();
  await page.evaluate(fill);
  const after = await used();
  await page.evaluate(() => {
    conversation.close();
    delete window.texts;
  });
  return after - before;
}

await compare({
  name: '500 tool results of 100 KB, as an array',
  unit: 'MB',
  limit: 1.3,
  rounds: 3,
  async ours() {
    return heapWith(async () => {
      for (let index = 0; index < 500; index++) {
        // The index at the start makes each text different. It goes into the message twice, as
        // content and as toolResult, and parsing the event makes two strings of it. 500 texts are
        // 50 MB; keeping both copies would take about 100.
        const content = `${index}`.padEnd(100_000, 'a line of output\n');
        const toolUseId = `${index}`;
        const call = { toolName: 'exec', toolInput: { command: 'make' }, toolUseId };
        // As it arrives: every text of an event is a text of its own.
        const receive = message => conversation.receive(JSON.stringify({ sessionId: 'session', message }));
        receive({ id: `call-${index}`, type: 'tool_use', content: '', timestamp: index, metadata: call });
        receive({
          id: `result-${index}`,
          type: 'tool_result',
          content,
          timestamp: index,
          metadata: { toolUseId, toolResult: content },
        });
      }
      await conversation.frame();
    });
  },
  async bare() {
    // The array hangs on `window`, or the collection before the second reading would remove it.
    // The round trip through JSON gives each text memory of its own, as parsing does for the
    // events on the other side.
    return heapWith(() => {
      window.texts = Array.from({ length: 500 }, (_, index) =>
        JSON.parse(JSON.stringify(`${index}`.padEnd(100_000, 'a line of output\n'))),
      );
    });
  },
});

await close();
