/*
 * Removes an old identity block from the user's part of AGENTS.md and keeps a copy of the former
 * file. The cleanup reads the file, lets a function that works on the text alone decide, and
 * writes only if that function has changed something. The search for the block gives either a
 * range of lines or the reason for leaving them. Exceptions on the way become a failed result, so
 * callers have to look at the status.
 */
import { createHash } from 'node:crypto';
import fs from 'node:fs';
import path from 'node:path';
import { atomicWriteFile } from '@main/ground/files';
import {
  type AgentLegacyIdentityCleanupResult,
  AgentLegacyIdentityCleanupSkipReason as SkipReason,
  AgentLegacyIdentityCleanupStatus as Status,
} from '@shared/agents/constants';
import { errorText } from '@shared/errorText';
import { readFileIfThere } from '../files';
import { AGENTS_MD_FILENAME, MANAGED_MARKER } from './agentsMd';

const LEGACY_IDENTITY_TITLE = '## Identity（必须遵守）';
const TEMPLATE_TITLE = '# AGENTS.md - Your Workspace';
const SEPARATOR = '---';
const TEMPLATE_ANCHORS = [
  'This folder is home. Treat it that way.',
  '## First Run',
  '## Session Startup',
  '## Every Session',
  '## Memory',
];
const MAX_LEGACY_IDENTITY_BLOCK_CHARS = 20_000;
const BACKUP_DIR = path.join('.crubelai', 'migrations');

export type LegacyIdentityBlockRemoval =
  | { changed: true; nextContent: string; removedContent: string }
  | { changed: false; nextContent: string; reason: SkipReason };

/**
 * Earlier versions wrote the agent's identity into the user's part of AGENTS.md. It is only removed if it still looks
 * as they left it. Anything else may be the user's text.
 */
export function cleanupLegacyAgentsMdIdentityBlockInWorkspace(
  workspace: string,
  now = new Date(),
): AgentLegacyIdentityCleanupResult {
  try {
    const file = path.join(workspace, AGENTS_MD_FILENAME);
    const content = readFileIfThere(file);
    if (content === undefined) return { status: Status.Skipped, reason: SkipReason.NoAgentsMd };
    const removal = removeLegacyAgentsMdIdentityBlock(content);
    if (!removal.changed) return { status: Status.Skipped, reason: removal.reason };
    // The backup comes first. If it fails, the exception skips the write and AGENTS.md is still
    // unchanged.
    const backupPath = backUp(workspace, content, now);
    atomicWriteFile(file, removal.nextContent);
    return { status: Status.Cleaned, backupPath, removedChars: removal.removedContent.length };
  } catch (error) {
    return { status: Status.Failed, error: errorText(error) };
  }
}

function backUp(workspace: string, content: string, now: Date): string {
  // Removes hyphens, colons and the fraction, so that T03:04:05.678Z becomes T030405Z. Colons are
  // not allowed in file names on Windows.
  const stamp = now.toISOString().replace(/[-:]|\.\d+/g, '');
  const hash = createHash('sha256').update(content).digest('hex').slice(0, 12);
  const backup = path.join(workspace, BACKUP_DIR, `agents-md-before-legacy-identity-cleanup-${stamp}-${hash}.md`);
  // The name contains the second and a hash of the text, so an existing file with this name is
  // already the same backup.
  if (!fs.existsSync(backup)) atomicWriteFile(backup, content);
  return backup;
}

export function removeLegacyAgentsMdIdentityBlock(content: string): LegacyIdentityBlockRemoval {
  // A single CRLF is enough to give the whole result CRLF, even if the file mixed both line
  // endings.
  const lineEnd = content.includes('\r\n') ? '\r\n' : '\n';
  const text = content.replace(/\r\n?/g, '\n');
  const markerAt = text.indexOf(MANAGED_MARKER);
  // The part from the marker on is not searched, only put back behind the user's part.
  const [own, managed] = markerAt < 0 ? [text, ''] : [text.slice(0, markerAt), text.slice(markerAt)];
  const lines = own.split('\n');
  const block = findBlock(lines);
  if (typeof block === 'string') return { changed: false, nextContent: content, reason: block };

  // `to` is exclusive, so the separator and the blank lines after it go with the block. White
  // space at the end of the user's part is cut, and one blank line is put back before the marker.
  const kept = [...lines.slice(0, block.from), ...lines.slice(block.to)].join('\n').replace(/[ \t\n]+$/, '');
  const restore = (part: string) => part.replaceAll('\n', lineEnd);
  return {
    changed: true,
    nextContent: restore(managed ? `${kept}\n\n${managed}` : `${kept}\n`),
    removedContent: restore(lines.slice(block.from, block.to).join('\n')),
  };
}

/**
 * The block has to be between the template's title and the beginning of its text. `trim` also removes a byte-order mark
 * before the title.
 */
function findBlock(lines: string[]): { from: number; to: number } | SkipReason {
  const isTitle = (line: string) => line.trim() === LEGACY_IDENTITY_TITLE;
  // Tells a file without the block's title from one that has it in an unexpected place, where it
  // may be the user's own text.
  const unsure = lines.some(isTitle) ? SkipReason.LowConfidence : SkipReason.NoLegacyBlock;
  const nextText = (from: number) => lines.findIndex((line, index) => index >= from && line.trim() !== '');

  const head = nextText(0);
  if (head < 0 || lines[head]!.trim() !== TEMPLATE_TITLE) return unsure;
  const from = nextText(head + 1);
  if (from < 0 || !isTitle(lines[from]!)) return unsure;
  // The first separator counts. If the identity contains one itself and ordinary text follows it,
  // the check for an anchor fails and the block stays.
  const separator = lines.findIndex((line, index) => index > from && line.trim() === SEPARATOR);
  const to = separator < 0 ? -1 : nextText(separator + 1);
  if (to < 0 || !isAnchor(lines[to]!)) return SkipReason.LowConfidence;
  const length = lines.slice(from, to).join('\n').length;
  return length > MAX_LEGACY_IDENTITY_BLOCK_CHARS ? SkipReason.LowConfidence : { from, to };
}

function isAnchor(line: string): boolean {
  // The space keeps longer words from matching: "## Memory and more" is an anchor, "## Memorybook"
  // is not.
  const text = line.trim();
  return TEMPLATE_ANCHORS.some(anchor => text === anchor || text.startsWith(`${anchor} `));
}
