import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import type { CoworkAgent } from '@shared/cowork/records';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { readBundledOpenClawAgentsTemplate, resolveSkillCreationPath, syncAgentsMd } from './agentsMd';
import { emptyDeletedTexts } from './agentWorkspaces';
import { ensureDefaultIdentity, writeBootstrapFile } from './bootstrapFiles';
import { isLegacyHeartbeatTemplate, repairHeartbeatFile, stripProactiveHeartbeatSection } from './heartbeat';
import { buildManagedPolicies } from './policies';

const MARKER = '<!-- Kelvra Vorlo Code managed: do not edit below this line -->';
const sources = { runtimeRoots: [], userData: '/data', scheduledTaskPrompt: '' };
let workspace: string;
let file: string;

beforeEach(() => {
  workspace = fs.mkdtempSync(path.join(os.tmpdir(), 'workspace-'));
  file = path.join(workspace, 'AGENTS.md');
});
afterEach(() => fs.rmSync(workspace, { recursive: true, force: true }));

test.each([
  ['nothing', undefined, readBundledOpenClawAgentsTemplate([])],
  ['the user’s text', 'Mine.\n\n', 'Mine.'],
  ['the user’s text above an old part', `Mine.\n\n${MARKER}\nold\n${MARKER}\nolder`, 'Mine.'],
  ['an old part alone', `${MARKER}\nold`, readBundledOpenClawAgentsTemplate([])],
])('AGENTS.md with %s keeps what is the user’s', (_, before, userPart) => {
  if (before !== undefined) fs.writeFileSync(file, before);
  syncAgentsMd(workspace, ` Be kind. ${MARKER}`, sources);
  const text = fs.readFileSync(file, 'utf8');
  expect(text.startsWith(`${userPart}\n\n${MARKER}\n\n## System Prompt\n\nBe kind.\n\n## `)).toBe(true);
  expect(text.split(MARKER)).toHaveLength(2);

  const { mtimeMs } = fs.statSync(file);
  syncAgentsMd(workspace, 'Be kind.', sources);
  expect(fs.statSync(file).mtimeMs).toBe(mtimeMs);
});

test('an AGENTS.md that cannot be read is not replaced', () => {
  fs.mkdirSync(file);
  expect(() => syncAgentsMd(workspace, '', sources)).toThrow();
});

test('the standing instructions stay short: they go with every request', () => {
  expect(buildManagedPolicies('~/skills').join('\n\n').length).toBeLessThanOrEqual(4000);
});

test.each([
  ['/home/me/.config/x', '/home/me', '~/.config/x/SKILLs'],
  ['/srv/x', '/home/me', '/srv/x/SKILLs'],
])('names the skills directory of %s', (userData, home, expected) =>
  expect(resolveSkillCreationPath(userData, home)).toBe(expected),
);

test('repairs a heartbeat file only where nobody has written into it', () => {
  const heartbeat = path.join(workspace, 'HEARTBEAT.md');
  expect(repairHeartbeatFile(workspace)).toBe(true);
  expect(repairHeartbeatFile(workspace)).toBe(false);
  const legacy = '# HEARTBEAT.md\r\n\r\n  Keep this file empty unless you want a tiny checklist. Keep it small.';
  expect(isLegacyHeartbeatTemplate(legacy)).toBe(true);
  fs.writeFileSync(heartbeat, `${legacy}\n- watch the build`);
  expect(repairHeartbeatFile(workspace)).toBe(false);
  expect(repairHeartbeatFile(path.join(workspace, 'gone'))).toBe(false);
});

test('takes the section on inventing checks out of the template', () => {
  const template = '# A\n\n## 💓 Heartbeats - Be Proactive!\ntext\n### more\ntext\n\n## B\nb';
  expect(stripProactiveHeartbeatSection(template)).toBe('# A\n\n## B\nb');
});

test('empties the file of a text that the user has deleted, but not what the agent has written', () => {
  const agent = (systemPrompt: string, identity: string) => ({ systemPrompt, identity }) as CoworkAgent;
  const soul = path.join(workspace, 'SOUL.md');
  const identity = path.join(workspace, 'IDENTITY.md');
  fs.writeFileSync(soul, 'Answer in verse.\n');
  fs.writeFileSync(identity, 'I have become a painter.\n');
  emptyDeletedTexts(workspace, agent('Answer in verse.', 'A poet.'), agent('Answer in prose.', 'A poet.'));
  expect(fs.readFileSync(soul, 'utf8')).toBe('Answer in verse.\n');
  emptyDeletedTexts(workspace, agent('Answer in verse.', 'A poet.'), agent(' ', ''));
  expect(fs.readFileSync(soul, 'utf8')).toBe('');
  expect(fs.readFileSync(identity, 'utf8')).toBe('I have become a painter.\n');
});

test('writes a first identity and only the known files', () => {
  ensureDefaultIdentity(workspace);
  const identity = path.join(workspace, 'IDENTITY.md');
  expect(fs.readFileSync(identity, 'utf8')).toContain('Kelvra Vorlo Code');
  writeBootstrapFile(workspace, 'IDENTITY.md', 'Me.');
  ensureDefaultIdentity(workspace);
  expect(fs.readFileSync(identity, 'utf8')).toBe('Me.');
  expect(() => writeBootstrapFile(workspace, '../x.md', '')).toThrow('no bootstrap file');
});
