/*
 * Runs the service manager against real processes: the tests write the skill into a room, start or
 * stop its server, and judge the outcome by the PID file, the health check and the process table.
 * Each test gets a new room and a new manager. Afterwards the server is stopped before the room is
 * closed, because its script, log and PID file lie in the room's folders.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import fs from 'node:fs';
import path from 'node:path';
import { createSkillRoom } from '@support/skillRoom';
import { writeWebSearchSkill } from '@support/webSearchSkill';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { SkillServiceManager } from './skillServiceManager';

let room: ReturnType<typeof createSkillRoom>;
let services: SkillServiceManager;
beforeEach(() => {
  room = createSkillRoom();
  services = open();
});
afterEach(async () => {
  await services.stopAll();
  await room.close();
});

const open = () =>
  new SkillServiceManager({
    skillRoots: [room.at('data/SKILLs'), room.at('bundled')],
    isEnabled: id => room.store.listSkillStates().some(each => each.id === id && each.enabled),
    buildSkillEnv: async () => ({ PATH: process.env.PATH ?? '' }),
    resolveNodeRuntimeForSpawn: async () => process.execPath,
    // Neither way of mending a broken runtime works here: npm can't be found, and `repairSkill`
    // refuses. So a server starts only if the skill is complete as written.
    resolveNodePackageCliCommand: () => ({ command: 'no-such-npm', baseArgs: [] }),
    repairSkill: async () => false,
  });
const skill = () => room.at('data/SKILLs/web-search');
const isAlive = (pid: number) => fs.existsSync(`/proc/${pid}`);

test('runs the server of the skill, finds it again after a crash, and ends it', async () => {
  writeWebSearchSkill(skill());
  await services.startAll();
  await expect.poll(() => services.checkWebSearchHealth()).toBe(true);
  const pid = fs.readFileSync(path.join(skill(), '.server.pid'), 'utf8');

  // The second manager knows no PID, as after a crash, and has to read it from the file. A second
  // server would have written another number there.
  services = open();
  await services.startAll();
  expect(fs.readFileSync(path.join(skill(), '.server.pid'), 'utf8')).toBe(pid);
  await services.stopAll();
  expect(await services.checkWebSearchHealth()).toBe(false);
  expect(await services.getStatus()).toEqual({ webSearch: false });
  expect(fs.existsSync(path.join(skill(), '.server.pid'))).toBe(false);
});

test('leaves a program alone that has the number of an earlier server', async () => {
  writeWebSearchSkill(skill());
  const stranger = spawn('sleep', ['60']);
  // The number belongs to a live process, but its command line is `sleep 60`. Without the server's
  // entry path in it, `stopAll` sends no signal and `startAll` starts a server of its own.
  fs.writeFileSync(path.join(skill(), '.server.pid'), `${stranger.pid}`);
  await services.stopAll();
  await services.startAll();
  expect(fs.readFileSync(path.join(skill(), '.server.pid'), 'utf8')).not.toBe(`${stranger.pid}`);
  expect(isAlive(stranger.pid!)).toBe(true);
  stranger.kill();
  await once(stranger, 'exit');
});

test('a skill that is missing, switched off or can’t be repaired starts nothing', async () => {
  await services.startAll();
  writeWebSearchSkill(skill());
  room.store.setEnabled('web-search', false);
  await services.startAll();
  expect(await services.getStatus()).toEqual({ webSearch: false });
  room.store.setEnabled('web-search', true);
  // The skill is enabled again, so this time the missing build is what prevents the start. The
  // error ends in the log of `startAll`, not in the test.
  fs.rmSync(path.join(skill(), 'dist'), { recursive: true });
  await services.startAll();
  expect(await services.getStatus()).toEqual({ webSearch: false });
});
