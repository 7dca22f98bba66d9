/*
 * Checks when the old identity block is removed from AGENTS.md and when the file has to stay as it
 * is. The first tests work on texts alone. The last one goes through a real temporary directory
 * and covers the backup, a second run and a failure.
 */
import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { expect, test } from 'vitest';
import { MANAGED_MARKER } from './agentsMd';
import { cleanupLegacyAgentsMdIdentityBlockInWorkspace, removeLegacyAgentsMdIdentityBlock } from './legacyIdentity';

const TITLE = '# AGENTS.md - Your Workspace';
const BLOCK = '## Identity（必须遵守）\nYou are Ada.\n\n---\n\n';
const BODY = 'This folder is home. Treat it that way.\n\n## Memory';
/**
 * The byte-order mark and the spaces around the title must not prevent a match. The spaces at the
 * very end have to survive, because they are below the marker.
 */
const whole = `\uFEFF ${TITLE} \n\n${BLOCK}${BODY}\n\n\n${MANAGED_MARKER}\n\nkept  `;

test.each([
  ['with the managed part', whole, `\uFEFF ${TITLE} \n\n${BODY}\n\n${MANAGED_MARKER}\n\nkept  `],
  ['alone', `${TITLE}\n${BLOCK}## Memory and more\n\n`, `${TITLE}\n## Memory and more\n`],
])('removes the block %s, in either line ending', (_, content, next) => {
  // The removal joins whole lines again, so the line break after the last removed line is not part
  // of `removedContent`.
  expect(removeLegacyAgentsMdIdentityBlock(content)).toEqual({
    changed: true,
    nextContent: next,
    removedContent: BLOCK.slice(0, -1),
  });
  const windows = removeLegacyAgentsMdIdentityBlock(content.replaceAll('\n', '\r\n'));
  expect(windows.nextContent).toBe(next.replaceAll('\n', '\r\n'));
});

/**
 * Builds a block of exactly `length` characters, counted from its title to the separator. `frame`
 * is the share that is not filled with x.
 */
const sized = (length: number) => {
  const frame = '## Identity（必须遵守）\n\n---'.length;
  return `${TITLE}\n## Identity（必须遵守）\n${'x'.repeat(length - frame)}\n---\n## Memory`;
};

test.each([
  ['no block', `${TITLE}\n\n${BODY}`, 'no-legacy-block'],
  ['blank', ' \n ', 'no-legacy-block'],
  ['below the marker only', `${TITLE}\n${MANAGED_MARKER}\n${BLOCK}${BODY}`, 'no-legacy-block'],
  ['another title', `# Mine\n${BLOCK}${BODY}`, 'low-confidence'],
  ['not first', `${TITLE}\nMine.\n${BLOCK}${BODY}`, 'low-confidence'],
  ['no separator', `${TITLE}\n## Identity（必须遵守）\n${BODY}`, 'low-confidence'],
  ['another text behind it', `${TITLE}\n${BLOCK}## Memorybook`, 'low-confidence'],
  ['too long', sized(20_001), 'low-confidence'],
])('leaves the file alone: %s', (_, content, reason) => {
  expect(removeLegacyAgentsMdIdentityBlock(content)).toEqual({ changed: false, nextContent: content, reason });
});

// Together with the 20,001 characters above, this fixes the limit as inclusive.
test('still removes a block of the greatest length', () => {
  expect(removeLegacyAgentsMdIdentityBlock(sized(20_000))).toMatchObject({ changed: true });
});

test('keeps the old file beside the cleaned one', () => {
  const workspace = fs.mkdtempSync(path.join(os.tmpdir(), 'workspace-'));
  const file = path.join(workspace, 'AGENTS.md');
  const clean = () => cleanupLegacyAgentsMdIdentityBlockInWorkspace(workspace, new Date('2026-01-02T03:04:05.678Z'));
  expect(clean()).toEqual({ status: 'skipped', reason: 'no-agents-md' });
  fs.writeFileSync(file, whole);
  const result = clean();
  expect(result).toMatchObject({ status: 'cleaned', removedChars: BLOCK.length - 1 });
  const { backupPath } = result as { backupPath: string };
  expect(path.basename(backupPath)).toMatch(
    /^agents-md-before-legacy-identity-cleanup-20260102T030405Z-[0-9a-f]{12}\.md$/,
  );
  expect(fs.readFileSync(backupPath, 'utf8')).toBe(whole);
  // The second run finds no block, so cleaning again changes nothing.
  expect(clean()).toEqual({ status: 'skipped', reason: 'no-legacy-block' });
  fs.rmSync(file);
  // A directory in the place of the file makes reading fail, which has to end as a result and not
  // as an exception.
  fs.mkdirSync(file);
  expect(clean()).toMatchObject({ status: 'failed' });
  fs.rmSync(workspace, { recursive: true });
});
