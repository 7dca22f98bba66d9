import fs from 'node:fs';
import path from 'node:path';
import { atomicWriteFile } from '@main/ground/files';
import { readFileIfThere } from '../files';

/**
 * At each heartbeat, the runtime reads HEARTBEAT.md and calls the model if it contains more than comments and headings.
 * Old templates did, so even idle agents caused costs.
 */
const COMMENT_LINES = [
  '# Keep this file empty (or with only comments) to skip heartbeat API calls.',
  '# Add tasks below when you want the agent to check something periodically.',
];
const HEARTBEAT_EMPTY_TEMPLATE = `${COMMENT_LINES.join('\n')}\n`;

const FENCED_COMMENTS = ['```markdown', ...COMMENT_LINES, '```'];
const RELATED = ['## Related', '- [Heartbeat config](/gateway/config-agents)'];

const LEGACY_TEMPLATES = [
  ['# HEARTBEAT.md', 'Keep this file empty unless you want a tiny checklist. Keep it small.'],
  ['# HEARTBEAT.md Template', ...FENCED_COMMENTS],
  FENCED_COMMENTS,
  [...FENCED_COMMENTS, ...RELATED],
  [
    '# HEARTBEAT.md template',
    '`HEARTBEAT.md` lives in the agent workspace. Keep the file empty, or with only Markdown comments and headings, when you want OpenClaw to skip heartbeat model calls.',
    'The default runtime template is:',
    ...FENCED_COMMENTS,
    'Add short tasks below the comments only when you want the agent to check something periodically. Keep heartbeat instructions small because they are read during recurring wakes.',
    ...RELATED,
  ],
].map(lines => lines.join('\n'));

const PROACTIVE_HEARTBEAT_SECTION_HEADING = '## 💓 Heartbeats - Be Proactive!';

export function isLegacyHeartbeatTemplate(content: string): boolean {
  const lines = content.split(/\r?\n/).map(line => line.trim());
  return LEGACY_TEMPLATES.includes(lines.filter(Boolean).join('\n'));
}

/** Returns whether the file was rewritten. If it contains any text of the user, it stays. */
export function repairHeartbeatFile(workspace: string): boolean {
  const file = path.join(workspace, 'HEARTBEAT.md');
  const current = readFileIfThere(file);
  if (current === undefined ? !fs.existsSync(workspace) : !isLegacyHeartbeatTemplate(current)) return false;
  atomicWriteFile(file, HEARTBEAT_EMPTY_TEMPLATE);
  return true;
}

/** Removes the section that told the agent to invent regular checks. */
export function stripProactiveHeartbeatSection(content: string): string {
  const lines = content.split('\n');
  const start = lines.findIndex(line => line.trim() === PROACTIVE_HEARTBEAT_SECTION_HEADING);
  if (start === -1) return content;
  const next = lines.findIndex((line, index) => index > start && line.startsWith('## '));
  return [...lines.slice(0, start), ...(next === -1 ? [] : lines.slice(next))].join('\n').replace(/\n{3,}/g, '\n\n');
}
