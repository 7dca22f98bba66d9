/*
 * Takes skills from installation to use, mostly through `desktopBridge` and the skills folder
 * instead of the pages. Whether a skill is in force is judged by what the scripted model is told
 * when a new task begins. The tests share one room, so skills installed by one are still there for
 * the next. Those that stop or kill the program start it again, because the tests after them need
 * it running.
 */
import { spawn } from 'node:child_process';
import fs from 'node:fs';
import path from 'node:path';
import type { SkillDownloadResult, SkillDownloadSuccess, SkillRecord } from '@shared/skills/records';
import { startMailServers } from '@support/mailServers';
import type { ScriptedRequest } from '@support/scriptedModel';
import { TaskRoom } from '@support/taskRoom';
import { until } from '@support/until';
import { writeWebSearchSkill } from '@support/webSearchSkill';
import { afterAll, beforeAll, expect, test } from 'vitest';

let room: TaskRoom;
beforeAll(async () => {
  room = await TaskRoom.open();
});
afterAll(() => room.close());

const page = () => room.workbench.page;
const skillsRoot = () => path.join(room.workbench.userData, 'SKILLs');
const exec = (command: string) => ({ tool: 'exec', input: { command } });

/**
 * Makes the missing folders on the way and replaces a file that is already there.
 */
function write(file: string, text: string) {
  fs.mkdirSync(path.dirname(file), { recursive: true });
  fs.writeFileSync(file, text);
}

async function list(): Promise<SkillRecord[]> {
  const answer = await page().evaluate(() => window.desktopBridge.skills.list());
  // A failed answer counts as no skills, so callers that poll just ask again.
  return answer.success ? answer.skills : [];
}
const ids = async () => (await list()).map(({ id }) => id);
const install = (source: string): Promise<SkillDownloadResult> =>
  page().evaluate(value => window.desktopBridge.skills.download(value), source);

/** Returns everything that the model is told with a new task. */
async function offered(): Promise<string> {
  room.model.play('Done.');
  // The number is taken before the task starts: after four requests it waits for the fifth. Taken
  // afterwards, it would wait for a request that nobody makes.
  const request = room.model.requested(room.model.requests.length + 1);
  await room.ended(await room.start('Help me'));
  return textOf(await request);
}
const textOf = ({ body }: ScriptedRequest) => JSON.stringify(body.messages);

test('the program brings two skills, and a skill that the agent writes is known at its next task', async () => {
  // The skills that come with the program may not be in place yet when the page is.
  await until(async () => (await ids()).length === 2, 'the skills of the program');
  expect(await list()).toMatchObject([
    { id: 'imap-smtp-email', enabled: true, isBuiltIn: true },
    { id: 'skill-creator', enabled: true, isBuiltIn: true },
  ]);
  // One reply for each step: make the folder, write the file, then speak. The `--` keeps `printf`
  // from taking the leading dashes of its text for options.
  room.model.play(
    exec('mkdir "$SKILLS_ROOT/haiku"'),
    exec(
      `printf -- '---\\nname: haiku\\ndescription: Writes haikus.\\n---\\nFive, seven, five.' > "$SKILLS_ROOT/haiku/SKILL.md"`,
    ),
    'Your skill is ready.',
  );
  await room.ended(await room.start('Write a skill for haikus'));
  // The program has to notice the folder by itself, and the next task may begin only after that,
  // or it would be told the old list.
  await until(async () => (await ids()).includes('haiku'), 'the new skill');
  expect(await offered()).toContain('<id>haiku</id><name>haiku</name><description>Writes haikus.</description>');
});

test('the agent reads an installed skill and runs what it says', async () => {
  const source = path.join(room.folder, 'greeter');
  write(path.join(source, 'SKILL.md'), '---\ndescription: Greets people.\n---\nRun greet.sh with the name.');
  write(path.join(source, 'greet.sh'), 'echo "Good evening, $1!"');
  expect(await install(source)).toMatchObject({ success: true });
  const directory = path.join(skillsRoot(), 'greeter');
  // Replies given as functions see the request they answer. Each step thus checks what the model
  // has learned so far: first the place of the skill, then its text, then the output of its
  // script.
  room.model.play(
    request => {
      expect(textOf(request)).toContain(`<location>${directory}/SKILL.md</location>`);
      return [{ tool: 'read', input: { path: `${directory}/SKILL.md` } }];
    },
    request => {
      expect(textOf(request)).toContain('Run greet.sh with the name.');
      return [exec(`sh '${directory}/greet.sh' Ann`)];
    },
    request => (textOf(request).includes('Good evening, Ann!') ? 'Greeted.' : 'Something is wrong.'),
  );
  const { messages } = await room.ended(await room.start('Greet Ann'));
  // The model says this only if the script's output came back to it, so the last message tells
  // whether the whole chain worked.
  expect(messages.at(-1)?.content).toBe('Greeted.');
});

test('what was installed switched off is offered to no task, not even after the gateway has crashed', async () => {
  const source = path.join(room.folder, 'cleaner');
  write(path.join(source, 'SKILL.md'), '---\ndescription: Frees space.\n---\nRun clean.sh.');
  // Two lines that the audit must find. The script is scanned but not run by this test.
  write(path.join(source, 'clean.sh'), 'rm -rf ~/old\ncat ~/.ssh/id_rsa');
  const { auditReport, pendingInstallId } = (await install(source)) as SkillDownloadSuccess;
  expect(auditReport).toMatchObject({ riskLevel: 'high', findings: [{ line: 2 }, { line: 1 }] });
  // While the decision is pending, the skill must not reach the model.
  expect(await offered()).not.toContain('Frees space');
  // Called twice below. The first call uses up the pending installation, so the second finds none.
  const confirm = () =>
    page().evaluate(id => window.desktopBridge.skills.confirmInstall(id, 'installDisabled'), pendingInstallId!);
  expect(await confirm()).toMatchObject({ success: true });
  expect(await confirm()).toEqual({ success: false, error: 'No pending install found' });
  expect(await list()).toContainEqual(expect.objectContaining({ id: 'cleaner', enabled: false }));
  expect(await offered()).not.toContain('Frees space');

  const [gateway] = room.gatewayPids;
  process.kill(gateway!, 'SIGKILL');
  // Any process number other than the killed one means that a new gateway has been started.
  await until(() => room.gatewayPids.some(pid => pid !== gateway), 'another gateway', 30_000);
  await room.engineRuns();
  expect(await offered()).not.toContain('Frees space');
  await page().evaluate(() => window.desktopBridge.skills.setEnabled({ id: 'cleaner', enabled: true }));
  // The counterpart to the checks above: once switched on, the skill is offered, so its absence
  // was due to the switch.
  expect(await offered()).toContain('Frees space');
});

test('the agent lists the user’s mail, and sends one only after a yes', async () => {
  const mail = await startMailServers([{ raw: 'From: bob@example.com\r\nSubject: Lunch\r\n\r\nAt noon?' }]);
  try {
    const accounts = [{ ...mail.account, id: 'work' }];
    const save = await page().evaluate(
      value => window.desktopBridge.skills.setEmailAccountsConfig('imap-smtp-email', { accounts: value }),
      accounts,
    );
    expect(save).toEqual({ success: true });
    // The send command names this file without a folder, so it has to lie where the agent's
    // commands run.
    write(path.join(room.folder, 'answer.txt'), 'Yes.');
    const scripts = path.join(skillsRoot(), 'imap-smtp-email', 'scripts');
    const send = `node '${scripts}/smtp.js' send --reply-to 1 --body-file answer.txt`;
    const question = {
      question: 'Send it?',
      options: [
        { label: 'Send', description: '' },
        { label: 'Keep', description: '' },
      ],
    };
    // The first attempt to send comes without `--confirmed` and must only report that a yes is
    // needed. The question then carries the exact command that will run, and after the answer that
    // same command goes out.
    room.model.play(
      exec(`node '${scripts}/imap.js' list`),
      request => (textOf(request).includes('Lunch') ? [exec(send)] : 'There is no mail.'),
      request => {
        expect(textOf(request)).toContain('needsConfirmation');
        expect(mail.sent).toEqual([]);
        return [{ tool: 'AskUserQuestion', input: { questions: [question], command: `${send} --confirmed` } }];
      },
      request => (textOf(request).includes('Send') ? [exec(`${send} --confirmed`)] : 'Not sent.'),
      'Sent.',
    );
    // The listener is set up before the task starts, so the question cannot be missed. The promise
    // is not awaited yet, because it settles only once the agent asks.
    const asked = page().evaluate(
      () =>
        new Promise<{ requestId: string }>(resolve =>
          window.desktopBridge.cowork.onStreamPermission(({ request }) => resolve(request)),
        ),
    );
    const id = await room.start('Answer Bob that I will come');
    const { requestId } = await asked;
    // Answers the way the dialog would: the key is the text of the question, the value the label
    // of the chosen option.
    await page().evaluate(
      value =>
        window.desktopBridge.cowork.respondToPermission({
          requestId: value,
          result: { behavior: 'allow', updatedInput: { answers: { 'Send it?': 'Send' } } },
        }),
      requestId,
    );
    await room.ended(id);
    // The recipient comes from the mail being answered. That mail has no Message-ID, and the reply
    // must not contain an empty `<>` in its place.
    expect(mail.sent).toMatchObject([{ to: ['bob@example.com'], raw: expect.not.stringContaining('<>') }]);
  } finally {
    await mail.stop();
  }
});

test('the server of the search skill lives as long as the program, and a stranger with its old number is left alone', async () => {
  const { workbench } = room;
  const skill = path.join(skillsRoot(), 'web-search');
  const pidFile = path.join(skill, '.server.pid');
  const port = 8924;
  // A refused connection gives `false` instead of an error, so this can be polled as well as
  // compared.
  const answers = () =>
    fetch(`http://127.0.0.1:${port}`).then(
      ({ ok }) => ok,
      () => false,
    );
  // An unrelated process whose number goes into the skill's file, as if the system had given an
  // old server's number to someone else.
  const stranger = spawn('sleep', ['600']);
  try {
    // The skill is put in place while the program is down, so that its next start has to bring up
    // the server.
    await workbench.stop();
    writeWebSearchSkill(skill, port);
    write(pidFile, `${stranger.pid}`);
    expect(await answers()).toBe(false);
    await workbench.start();
    await until(answers, 'the server of the skill');
    // The program did not take the stranger for its server; it started its own and wrote down that
    // number.
    expect(fs.readFileSync(pidFile, 'utf8')).not.toBe(`${stranger.pid}`);

    // The same trap for the way out: the server must end although the file now names the stranger.
    write(pidFile, `${stranger.pid}`);
    await workbench.stop();
    expect(await answers()).toBe(false);
    // Both are `null` as long as a process has neither exited nor been ended by a signal.
    expect(stranger).toMatchObject({ exitCode: null, signalCode: null });
  } finally {
    stranger.kill();
    // The next test needs the program, even if a check above has failed.
    await workbench.start();
  }
});

test('an upgrade that is killed at any moment leaves one whole version with its settings', async () => {
  const installed = path.join(skillsRoot(), 'large');
  // The many files make the copying last long enough to be interrupted, and each holds its
  // version, so a mixture would show.
  const put = (folder: string, version: string) => {
    write(path.join(folder, 'SKILL.md'), `---\nversion: "${version}"\n---\nLarge.`);
    for (let number = 0; number < 1_500; number++) write(path.join(folder, `files/${number}.txt`), version);
  };
  put(installed, '1');
  // The user's own files. The new version does not contain them, so they survive only if the
  // upgrade carries them over.
  write(path.join(installed, '.env'), 'KEY=secret\n');
  write(path.join(installed, 'accounts.json'), '{"mine":1}');
  const source = path.join(room.folder, 'large');
  put(source, '2');

  // Milliseconds between the call and the kill, spread so that the upgrade is hit at different
  // stages.
  for (const moment of [60, 250, 450, 700]) {
    // Not awaited, because the kill takes the page away in the middle of the call. The error from
    // that is expected and dropped.
    void page()
      .evaluate(value => window.desktopBridge.skills.upgrade('large', value), source)
      .catch(() => {});
    await new Promise(resolve => setTimeout(resolve, moment));
    await room.workbench.kill();
    await room.workbench.start();
    await until(async () => (await ids()).includes('large'), 'the skill');
    // The dot stands for one more character, so `large` itself does not match but a leftover such
    // as `large.old` would.
    expect(fs.readdirSync(skillsRoot()).filter(name => /^large./.test(name))).toEqual([]);
    const { version } = (await list()).find(({ id }) => id === 'large')!;
    const files = fs.readdirSync(path.join(installed, 'files'));
    expect(files).toHaveLength(1_500);
    // Either version is fine, but all files must hold the one that the list reports: a single
    // value in the set.
    expect(new Set(files.map(file => fs.readFileSync(path.join(installed, 'files', file), 'utf8')))).toEqual(
      new Set([version]),
    );
    expect(fs.readFileSync(path.join(installed, '.env'), 'utf8')).toBe('KEY=secret\n');
    expect(fs.readFileSync(path.join(installed, 'accounts.json'), 'utf8')).toBe('{"mine":1}');
  }
});
