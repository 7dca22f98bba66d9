/*
 * Finds out whether a mail account works by running the skill's own IMAP and SMTP scripts with the
 * account as environment. Missing dependencies or scripts throw, because then nothing can be said
 * about the account. A failed login doesn't throw: it becomes a check with a message, and the
 * verdict passes only if both checks do.
 */
import fs from 'node:fs';
import path from 'node:path';
import type { EmailConnectivityCheck, EmailConnectivityTest } from '@shared/skills/email';
import {
  ensureSkillDependencies,
  parseScriptMessage,
  runSkillScriptWithEnv,
  type ScriptTools,
  type SkillScriptRunResult,
} from '../process/scripts';
import { buildSafeEmailConnectivityConfigForLog } from './redact';

/**
 * Applies to each script by itself, so both together may take twice as long.
 */
const TIMEOUT_MS = 20_000;
const TAG = '[email-connectivity]';
/**
 * The order here is the order of the results.
 */
const CHECKS = [
  { code: 'imap_connection', script: 'scripts/imap.js', command: 'list-mailboxes' },
  { code: 'smtp_connection', script: 'scripts/smtp.js', command: 'verify' },
] as const;

/** Lets the mail skill log in to both servers, one after the other. */
export async function testEmailConnectivity(
  skillDir: string,
  config: Record<string, unknown>,
  tools: ScriptTools,
): Promise<EmailConnectivityTest> {
  const dependencies = await ensureSkillDependencies(skillDir, tools);
  if (!dependencies.success) throw new Error(dependencies.error);
  // Both scripts must exist before either runs, so there is never half a result.
  if (!CHECKS.every(({ script }) => fs.existsSync(path.join(skillDir, script)))) {
    throw new Error('Email connectivity scripts not found');
  }
  const named = Object.entries(config).filter(([key]) => key.trim());
  // Environment values must be text: 993 becomes "993", null and undefined become empty.
  const env = Object.fromEntries(named.map(([key, value]) => [key, String(value ?? '')]));
  console.log(TAG, 'Testing with config:', JSON.stringify(buildSafeEmailConnectivityConfigForLog(env), null, 2));

  const checks: EmailConnectivityCheck[] = [];
  // A failed first check doesn't end the loop, so the user learns about both servers at once.
  for (const { code, script, command } of CHECKS) {
    const args = [path.join(skillDir, script), command];
    const result = await runSkillScriptWithEnv({ skillDir, args, env, timeoutMs: TIMEOUT_MS }, tools);
    checks.push(buildEmailConnectivityCheck(code, result));
  }
  const verdict = checks.every(({ level }) => level === 'pass') ? 'pass' : 'fail';
  console.log(TAG, 'Final verdict:', verdict, checks);
  return { testedAt: Date.now(), verdict, checks };
}

export function buildEmailConnectivityCheck(
  code: EmailConnectivityCheck['code'],
  result: SkillScriptRunResult,
): EmailConnectivityCheck {
  const label = code === 'imap_connection' ? 'IMAP' : 'SMTP';
  const { success, timedOut, durationMs } = result;
  if (success) {
    const message = parseScriptMessage(result.stdout) ?? `${label} connection successful`;
    return { code, level: 'pass', message, durationMs };
  }
  // Empty texts fall through to the next source, which is why this uses ||. After a timeout none
  // of them is shown, only that time ran out.
  const reason = result.error || getLastOutputLine(result.stderr) || `${label} connection failed`;
  return { code, level: 'fail', message: timedOut ? `${label} connectivity check timed out` : reason, durationMs };
}

/**
 * Programs often print details first, so the last line that isn't blank is taken: "a\n b \n\n"
 * gives "b".
 */
const getLastOutputLine = (text: string) =>
  text
    .split('\n')
    .map(line => line.trim())
    .filter(Boolean)
    .at(-1) ?? '';
