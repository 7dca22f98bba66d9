import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { atomicWriteFile } from '@main/ground/files';
import { readFileBeforeWrite } from '../files';
import { stripProactiveHeartbeatSection } from './heartbeat';
import { buildManagedPolicies } from './policies';

export const AGENTS_MD_FILENAME = 'AGENTS.md';
/** The program rewrites everything below this line. The rest belongs to the user. */
export const MANAGED_MARKER = '<!-- Kelvra Vorlo Code managed: do not edit below this line -->';

const FALLBACK_OPENCLAW_AGENTS_TEMPLATE = `# AGENTS.md - Your Workspace

This folder is home. Treat it that way.`;

/** The sources of the program's part of AGENTS.md. */
export interface AgentsMdSources {
  /** Possible directories of the runtime, best first. */
  runtimeRoots: string[];
  userData: string;
  /** The instructions for scheduled tasks. Can be empty. */
  scheduledTaskPrompt: string;
}

const withoutMarker = (text: string) => text.replaceAll(MANAGED_MARKER, '').trim();

/** Rewrites the part below the marker line. The user's part above it stays. */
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

/** Returns the runtime's template for new workspaces. */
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

/** Returns the directory for new skills, in the same notation on every system. */
export function resolveSkillCreationPath(userData: string, home = os.homedir()): string {
  const skills = path.join(userData, 'SKILLs');
  const prefix = home.endsWith(path.sep) ? home : home + path.sep;
  return (skills.startsWith(prefix) ? `~/${skills.slice(prefix.length)}` : skills).replaceAll('\\', '/');
}
