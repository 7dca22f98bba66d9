import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { atomicWriteFile } from '@main/ground/files';
import { readFileBeforeWrite } from '../files';
import { stripProactiveHeartbeatSection } from './heartbeat';
import { buildManagedPolicies } from './policies';

export const AGENTS_MD_FILENAME = 'AGENTS.md';
/** What stands below it is the program's, all above the user's. */
export const MANAGED_MARKER = '<!-- Kelvra Vorlo Code managed: do not edit below this line -->';

const FALLBACK_OPENCLAW_AGENTS_TEMPLATE = `# AGENTS.md - Your Workspace

This folder is home. Treat it that way.`;

/** What goes into the part of AGENTS.md that the program keeps. */
export interface AgentsMdSources {
  /** Directories that may hold an installed runtime, the best first. */
  runtimeRoots: string[];
  userData: string;
  /** Instructions for scheduled tasks, or an empty text. */
  scheduledTaskPrompt: string;
}

const withoutMarker = (text: string) => text.replaceAll(MANAGED_MARKER, '').trim();

/** Writes the program's part below the marker line. What stands above it is the user's. */
export function syncAgentsMd(workspace: string, systemPrompt: string, sources: AgentsMdSources) {
  const file = path.join(workspace, AGENTS_MD_FILENAME);
  const current = readFileBeforeWrite(file);
  const [own = ''] = current.split(MANAGED_MARKER, 1);
  const userPart = own.trimEnd() || readBundledOpenClawAgentsTemplate(sources.runtimeRoots);

  const prompt = withoutMarker(systemPrompt);
  const sections = [
    prompt && `## System Prompt\n\n${prompt}`,
    ...buildManagedPolicies(resolveSkillCreationPath(sources.userData)),
    withoutMarker(sources.scheduledTaskPrompt),
  ];
  const next = `${[userPart, MANAGED_MARKER, ...sections].filter(Boolean).join('\n\n')}\n`;
  if (next !== current) atomicWriteFile(file, next);
}

/** The runtime's own text for a new workspace. */
export function readBundledOpenClawAgentsTemplate(runtimeRoots: string[]): string {
  for (const root of runtimeRoots) {
    const text = readTemplate(path.join(root, 'docs', 'reference', 'templates', 'AGENTS.md'));
    if (text) return stripProactiveHeartbeatSection(text).trimEnd();
  }
  return FALLBACK_OPENCLAW_AGENTS_TEMPLATE;
}

function readTemplate(file: string): string {
  try {
    return stripTemplateFrontMatter(fs.readFileSync(file, 'utf8'));
  } catch {
    return '';
  }
}

const stripTemplateFrontMatter = (text: string) => text.replace(/^\uFEFF?---\r?\n[\s\S]*?\r?\n---\r?\n/, '').trim();

/** The user's skills directory, written the same way on every system. */
export function resolveSkillCreationPath(userData: string, home = os.homedir()): string {
  const skills = path.join(userData, 'SKILLs');
  const prefix = home.endsWith(path.sep) ? home : home + path.sep;
  return (skills.startsWith(prefix) ? `~/${skills.slice(prefix.length)}` : skills).replaceAll('\\', '/');
}
