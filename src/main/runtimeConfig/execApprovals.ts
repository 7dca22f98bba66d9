import path from 'node:path';
import { atomicWriteFile } from '@main/ground/files';
import { AgentId } from '@shared/agents/constants';
import { isRecord, parseJson, recordOf } from '@shared/json';
import { EXEC_APPROVALS_FILE } from '@shared/runtime';
import { readFileBeforeWrite, toConfigText } from './files';

/** The main agent can run commands without approval, because its instructions say when to ask. */
export function ensureExecApprovalDefaults(baseDir: string) {
  const file = path.join(baseDir, EXEC_APPROVALS_FILE);
  try {
    const stored = parseJson(readFileBeforeWrite(file));
    const approvals = isRecord(stored) && stored.version === 1 ? stored : { version: 1 };
    const agents = recordOf(approvals.agents);
    const main = isRecord(agents[AgentId.Main]) ? (agents[AgentId.Main] as Record<string, unknown>) : {};
    if (main.security === 'full' && main.ask === 'off') return;
    const next = { ...approvals, agents: { ...agents, [AgentId.Main]: { ...main, security: 'full', ask: 'off' } } };
    atomicWriteFile(file, toConfigText(next));
    console.info('[OpenClawConfigSync] set exec-approvals security=full ask=off');
  } catch (error) {
    console.error('[OpenClawConfigSync] failed to write exec-approvals.json:', error);
  }
}
