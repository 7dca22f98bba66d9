/*
 * Lets a scripted model play an agent and the helpers it spawns, and checks the answers, the
 * stored runs and what remains after stops, crashes and deletions. One room serves the whole file,
 * so requests, folders and memory files pile up from test to test. Tests that look at particular
 * requests therefore note the count beforehand. The later tests turn to the memory of agents: whom
 * it belongs to, when it is sent and how daily notes become part of it.
 */
import fs from 'node:fs';
import path from 'node:path';
import { helperScript, isHelper, spawn } from '@support/helperScript';
import type { ScriptedRequest } from '@support/scriptedModel';
import { TaskRoom } from '@support/taskRoom';
import { until } from '@support/until';
import { afterAll, beforeAll, expect, test } from 'vitest';

let room: TaskRoom;

beforeAll(async () => {
  room = await TaskRoom.open();
});
afterAll(() => room.close());

/**
 * A call that fails gives an empty list, so a caller sees no runs instead of an error.
 */
const runsOf = (parentSessionId: string) =>
  room.workbench.page.evaluate(async id => {
    const answer = await window.desktopBridge.cowork.listSubagentSessions(id);
    return answer.success ? answer.runs : [];
  }, parentSessionId);
const historyOf = (parentSessionId: string, runId: string) =>
  room.workbench.page.evaluate(
    async options => {
      const answer = await window.desktopBridge.cowork.getSubTaskHistory(options);
      return answer.success ? answer.messages.map(({ content }) => content) : [];
    },
    { parentSessionId, agentId: runId },
  );

test('three helpers compare three folders, and the answer holds what each has found', async () => {
  const folders = ['red', 'green', 'blue'];
  for (const name of folders) {
    fs.mkdirSync(path.join(room.folder, name));
    fs.writeFileSync(path.join(room.folder, name, `${name}.txt`), name);
  }
  room.model.play(
    ...helperScript(
      [
        folders.map(name => spawn(name)),
        'They look.',
        ({ body }) => {
          // The last message of the request should carry the reports of the helpers. A folder is
          // named in the answer if its own file is reported there, so a lost report shortens the
          // answer. The names follow the order of folders, whichever helper was first.
          const heard = JSON.stringify(body.messages.at(-1));
          return `All: ${folders.filter(name => heard.includes(`found ${name}.txt`)).join(', ')}`;
        },
      ],
      (folder, { body }) => {
        const { role, content } = body.messages.at(-1);
        if (role !== 'tool') return { tool: 'glob', input: { pattern: `${folder}/*` } };
        return `I found ${path.basename(content.trim())}.`;
      },
      9,
    ),
  );
  const id = await room.start('Compare these three folders');
  expect((await room.ended(id)).messages.at(-1)?.content).toBe('All: red, green, blue');
  const runs = await runsOf(id);
  expect(runs.map(({ label, status }) => [label, status])).toEqual(folders.map(name => [name, 'done']));
  expect((await historyOf(id, runs[1]!.id)).at(-1)).toBe('I found green.txt.');
});

test('one stop ends the agent with all its helpers', async () => {
  // Requests of earlier tests stay in the list, and slicing from this count leaves them out.
  const before = room.model.requests.length;
  room.model.play(
    ...helperScript(
      [[spawn('A'), spawn('B')], { tool: 'sessions_yield', input: {} }],
      () => [{ text: 'Half' }, { pause: 60_000 }],
      4,
    ),
  );
  const id = await room.start('Take your time');
  const helped = () => room.model.requests.slice(before).filter(isHelper);
  await until(() => helped().length === 2, 'both helpers');
  // The stop names the parent alone. Both helpers are held in a pause of a minute, so their
  // requests are still open and have to be abandoned because of it.
  await room.workbench.page.evaluate(id => window.desktopBridge.cowork.stopSession(id), id);
  await until(() => helped().every(({ abandoned }) => abandoned), 'the end of their requests');
  await until(async () => (await runsOf(id)).every(({ status }) => status === 'error'), 'the end of both');
});

test('an agent that may help has a task of its own in the list', async () => {
  const { page } = room.workbench;
  const identity = 'A strict critic of texts.';
  const critic = await page.evaluate(
    async identity => (await window.desktopBridge.agents.create({ name: 'Critic', identity }))!.id,
    identity,
  );
  const allow = (ids: string[]) =>
    page.evaluate(ids => window.desktopBridge.agents.update('main', { subagentAllowAgentIds: ids }), ids);
  await allow([critic]);
  // Tells whether the configuration file on disk names allowed agents. The test waits for this
  // after the update, because the task it starts next depends on the new setting.
  const choices = () => fs.readFileSync(path.join(room.stateDir, 'openclaw.json'), 'utf8').includes('allowAgents');
  await until(choices, 'the new configuration');
  const turns = [spawn('Judge it', { agentId: critic }), 'I wait.', 'It is good.'];
  room.model.play(...helperScript(turns, () => 'Good.', 4));
  // Taken before the start, this count is the index of the first request of the new task, whose
  // tools must describe the critic with its id, name and identity.
  const before = room.model.requests.length;
  const id = await room.start('Have it judged');
  expect((await room.ended(id)).messages.at(-1)?.content).toBe('It is good.');
  expect(JSON.stringify(room.model.requests[before]!.body.tools)).toContain(`- ${critic}: Critic. ${identity}`);
  const [run] = await runsOf(id);
  const child = await room.ended(run!.childCoworkSessionId!);
  expect(child).toMatchObject({ title: 'Judge it', agentId: critic, status: 'completed' });
  expect(child.messages.map(({ content }) => content)).toEqual(['Judge it', 'Good.']);
  // The permission is withdrawn and its disappearance awaited, so that the next tests do not begin
  // in the middle of a change.
  await allow([]);
  await until(() => !choices(), 'the old configuration');
});

test('an agent of the same name begins without the memory of the deleted one', async () => {
  const create = () =>
    room.workbench.page.evaluate(async () => (await window.desktopBridge.agents.create({ name: 'Scout' }))?.id);
  const id = await create();
  const memory = path.join(room.stateDir, `workspace-${id}`, 'MEMORY.md');
  await until(() => fs.existsSync(memory), 'the memory');
  fs.writeFileSync(memory, '- Likes tea\n');
  await room.workbench.page.evaluate(id => window.desktopBridge.agents.delete(id!), id);
  // The second agent gets the same id and so the same workspace path. Its memory must be empty all
  // the same, while the old folder is kept under a name with ".deleted-" in it.
  expect(await create()).toBe(id);
  await until(() => fs.existsSync(memory), 'the new memory');
  expect(fs.readFileSync(memory, 'utf8')).toBe('');
  expect(fs.readdirSync(room.stateDir).filter(name => name.startsWith(`workspace-${id}.deleted-`))).toHaveLength(1);
});

test('with memory off, a request holds no word of it', async () => {
  const setMemory = (memoryEnabled: boolean) =>
    room.workbench.page.evaluate(config => window.desktopBridge.cowork.setConfig(config), { memoryEnabled });
  // Starts a new task for each call and returns the body of the latest request as text, in which a
  // remembered sentence can be looked for.
  const requestOf = async () => {
    room.model.play(() => 'Hello.');
    await room.ended(await room.start('Hello'));
    return JSON.stringify(room.model.requests.at(-1)!.body);
  };
  fs.writeFileSync(path.join(room.stateDir, 'workspace-main/MEMORY.md'), '- Likes tea\n');
  // The sentence has to be found once with memory on, or its absence later would prove nothing.
  expect(await requestOf()).toContain('Likes tea');
  await setMemory(false);
  expect(await requestOf()).not.toContain('Likes tea');
  await setMemory(true);
  expect(await requestOf()).toContain('Likes tea');
});

test('helpers go on where they were after a crash of the gateway, and of the program', async () => {
  // Breaks a helper in the middle of its work and lets it be resumed. The function end causes the
  // crash and returns when things are on their way back; with an id the conversation of an earlier
  // round goes on. The id is returned for the next round.
  const crash = async (end: () => Promise<void>, id?: string) => {
    const before = room.model.requests.length;
    // The folder red and its file come from the first test of this file.
    const look = { tool: 'glob', input: { pattern: 'red/*' } };
    // The helper looks into the folder and then hangs in its second request, so the crash comes
    // when a tool result is already in its history.
    const halfway = helperScript(
      [[spawn('Count')], 'I wait.'],
      (_, { body }) => (body.messages.at(-1).role === 'tool' ? [{ pause: 60_000 }] : look),
      4,
    );
    // In the second round the messages can name the helper of the first round as well, so the last
    // key found is the one to resume.
    const resume = ({ body }: ScriptedRequest) => {
      const [sessionKey] = JSON.stringify(body.messages)
        .match(/agent:main:subagent:[\w-]+/g)!
        .slice(-1);
      return { tool: 'sessions_resume', input: { sessionKey, message: 'Go on.' } };
    };
    // The resumed helper gives the good answer only if its request still holds the file name found
    // before the crash. A helper that started afresh would say that it knows nothing.
    const rest = (_: string, { body }: ScriptedRequest) =>
      JSON.stringify(body.messages).includes('red.txt') ? 'The other half.' : 'I know nothing.';
    room.model.play(...halfway, ...helperScript([resume, 'I wait.', 'Whole.'], rest, 4));
    const session = id ?? (await room.start('Count'));
    if (id) await room.say(id, 'Count once more');
    await until(() => room.model.requests.length === before + 4, 'the helper at work');
    await room.message(session, ({ content }) => content === 'I wait.');
    await end();
    await room.engineRuns();
    // Both the turn and the helper must be marked as ended before the next prompt, which would
    // otherwise meet a session that still counts as running.
    await until(async () => (await room.session(session)).status !== 'running', 'the end of the broken turn');
    await until(async () => (await runsOf(session)).at(-1)?.status === 'error', 'the end of the broken helper');
    await room.say(session, 'Go on');
    expect((await room.ended(session)).messages.at(-1)?.content).toBe('Whole.');
    expect(JSON.stringify(room.model.requests.at(-1)!.body.messages.at(-1))).toContain('The other half.');
    expect((await runsOf(session)).at(-1)).toMatchObject({ status: 'done' });
    return session;
  };
  const id = await crash(async () => {
    const [pid] = room.gatewayPids;
    process.kill(pid!, 'SIGKILL');
    // For a while there may be no gateway at all, so the list must be non-empty and also lack the
    // killed process.
    await until(() => room.gatewayPids.length > 0 && !room.gatewayPids.includes(pid!), 'another gateway');
  });
  await crash(async () => {
    await room.workbench.kill();
    await room.workbench.start();
  }, id);
}, 90_000);

test('notes settle while nobody works, and the settings see what has come of them', async () => {
  const answer = '{"remember": [{"notes": [1], "sentence": "Drinks tea"}], "diary": "Quiet days."}';
  const notes = path.join(room.stateDir, 'workspace-main/memory');
  fs.mkdirSync(notes, { recursive: true });
  const yesterday = new Date(Date.now() - 24 * 3_600_000);
  // The Swedish locale writes a date as year, month and day with hyphens, which gives the file the
  // name of yesterday's note. The time of change is set to the same day.
  const file = path.join(notes, `${yesterday.toLocaleDateString('sv-SE')}.md`);
  fs.writeFileSync(file, '- Drinks tea every day\n');
  fs.utimesSync(file, yesterday, yesterday);
  // The answer is queued before the setting is switched on, because the sweep asks the model
  // without a prompt from the test.
  room.model.play(answer);
  const { page } = room.workbench;
  const settings = { dreamingEnabled: true, dreamingFrequency: '* * * * *' };
  await page.evaluate(config => window.desktopBridge.cowork.setConfig(config), settings);
  const status = () =>
    page.evaluate(async () => {
      const answer = await window.desktopBridge.cowork.getDreamingStatus();
      return answer.success ? answer.data : null;
    });
  await until(async () => (await status())?.promotedTotal === 1, 'the sweep', 30_000);
  expect(await status()).toMatchObject({
    enabled: true,
    shortTermCount: 0,
    promotedEntries: [{ snippet: 'Drinks tea' }],
  });
  const [entries, diary] = await page.evaluate(() =>
    Promise.all([window.desktopBridge.cowork.listMemoryEntries(), window.desktopBridge.cowork.getDreamDiary()]),
  );
  // The empty object accepts whatever the first entry holds, but the list must still have exactly
  // two.
  expect(entries).toMatchObject({ entries: [{}, { text: 'Drinks tea', section: 'Learnt from notes' }] });
  expect(diary).toMatchObject({ data: { content: expect.stringContaining('Quiet days.') } });
}, 60_000);
