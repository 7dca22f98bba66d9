import { randomUUID } from 'node:crypto';
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import {
  APPROVAL_TIMEOUT_MS,
  EXEC_APPROVALS_FILE,
  type ExecApprovalPolicy,
  type ExecApprovalsFile,
  MAIN_AGENT_ID,
  type OpenClawApprovalDecision,
  type RaiseEvent,
} from '@shared/runtime';

export interface CommandToApprove {
  sessionKey: string;
  agentId: string;
  command: string;
  cwd: string;
  /** The session's policy. It takes precedence over the agent's. */
  execSecurity?: string;
}

/** "denied" if the user refused or didn't answer, "forbidden" if the policy doesn't even allow asking. */
export type Verdict = 'run' | 'denied' | 'forbidden';

export interface Approvals {
  /** Only waits if the user has to be asked. `stopped` ends the wait as a denial. */
  judge(command: CommandToApprove, stopped: AbortSignal): Promise<Verdict>;
  /** Returns false if the request is no longer open. */
  resolve(id: string, decision: OpenClawApprovalDecision): boolean;
  /** Raises the open requests again, because a client may have missed them while its connection was down. */
  repeat(): void;
}

/** A fully trusted session runs every command. For others the agent's policy decides. */
export function ruleFor({ security = 'full', ask = 'off' }: ExecApprovalPolicy, execSecurity?: string) {
  if (execSecurity === 'full') return 'run';
  if (security !== 'full') return 'forbid';
  return ask === 'off' ? 'run' : 'ask';
}

export function createApprovals({ home, raise }: { home: string; raise: RaiseEvent }): Approvals {
  const open = new Map<string, { settle(decision: OpenClawApprovalDecision): void; raise(): void }>();
  /** Compares whole commands: remembering just `bash -c` would allow everything. */
  const always = new Set<string>();

  /** Read before every command, because the workbench can change the file at any time. */
  async function policyOf(agentId: string): Promise<ExecApprovalPolicy> {
    const text = await readFile(join(home, EXEC_APPROVALS_FILE), 'utf8').catch(error => {
      if (error.code === 'ENOENT') return '{}';
      throw error;
    });
    const { agents } = JSON.parse(text) as ExecApprovalsFile;
    return agents?.[agentId] ?? agents?.[MAIN_AGENT_ID] ?? {};
  }

  function ask(command: CommandToApprove, policy: ExecApprovalPolicy, stopped: AbortSignal) {
    const id = randomUUID();
    return new Promise<OpenClawApprovalDecision>(resolve => {
      const settle = (decision: OpenClawApprovalDecision) => {
        clearTimeout(timer);
        stopped.removeEventListener('abort', deny);
        open.delete(id);
        raise('exec.approval.resolved', { id });
        resolve(decision);
      };
      const deny = () => settle('deny');
      const timer = setTimeout(deny, APPROVAL_TIMEOUT_MS);
      stopped.addEventListener('abort', deny);
      const { sessionKey, agentId, command: text, cwd } = command;
      const { security = 'full', ask: policyAsk = 'off' } = policy;
      const payload = {
        id,
        request: { sessionKey, agentId, command: text, cwd, host: 'gateway', security, ask: policyAsk, blocking: true },
      } as const;
      const request = { settle, raise: () => raise('exec.approval.requested', payload) };
      open.set(id, request);
      request.raise();
    });
  }

  return {
    async judge(command, stopped) {
      const policy = await policyOf(command.agentId);
      const rule = ruleFor(policy, command.execSecurity);
      if (rule === 'forbid') return 'forbidden';
      const known = `${command.agentId}\n${command.command}`;
      if (rule === 'run' || always.has(known)) return 'run';
      if (stopped.aborted) return 'denied';
      const decision = await ask(command, policy, stopped);
      if (decision === 'allow-always') always.add(known);
      return decision === 'deny' ? 'denied' : 'run';
    },
    resolve(id, decision) {
      const request = open.get(id);
      request?.settle(decision);
      return request !== undefined;
    },
    repeat() {
      for (const request of open.values()) request.raise();
    },
  };
}
