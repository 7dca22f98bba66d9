/*
 * Finds out which step of using the browser fails. testBrowser first looks at the engine's phase,
 * then runs the checks one after another through a client for the local control service, and stops
 * at the first error. Each check's outcome becomes a record whose message is a text key, with the
 * raw error or a count as details. The whole counts as a success even if an optional check gave a
 * warning.
 */
import {
  type BrowserDiagnosticRecord,
  type BrowserDiagnosticResult,
  BrowserDiagnosticStatus as Status,
  BrowserDiagnosticStep as Step,
} from '@shared/browser';
import { errorText } from '@shared/errorText';
import { isRecord } from '@shared/json';
import { OpenClawEnginePhase } from '@shared/openclawEngine/records';
import { BROWSER_PORT_OFFSET } from '@shared/runtime/frames';
import type { OpenClawEngineManager } from './gateway/manager';

const REQUEST_TIMEOUT_MS = 5000;
const START_TIMEOUT_MS = 20_000;
const TEST_PAGE = 'https://example.com/';

type Call = (path: string, options?: RequestInit & { timeoutMs?: number }) => Promise<unknown>;
type Engine = Pick<OpenClawEngineManager, 'getStatus' | 'getGatewayConnectionInfo'>;

/** Calls the runtime's browser control service. */
export function createBrowserControlClient(engine: Engine): Call {
  return async (path, { timeoutMs = REQUEST_TIMEOUT_MS, headers, ...options } = {}) => {
    // Read anew for each call, so that the port and token are the engine's current ones.
    const { port, token } = engine.getGatewayConnectionInfo();
    // Authorization is set after the caller's headers and so replaces an entry of that name.
    const response = await fetch(`http://127.0.0.1:${port! + BROWSER_PORT_OFFSET}${path}`, {
      ...options,
      headers: { ...headers, Authorization: `Bearer ${token}` },
      signal: AbortSignal.timeout(timeoutMs),
    });
    // Read before the status is checked, because a failed response may explain itself in its body.
    // Without an error there, the message is the status, such as "HTTP 500".
    const answer = parseAnswer(await response.text());
    if (!response.ok)
      throw new Error(isRecord(answer) && answer.error ? String(answer.error) : `HTTP ${response.status}`);
    return answer;
  };
}

function parseAnswer(text: string): unknown {
  if (!text) return null;
  try {
    return JSON.parse(text);
  } catch {
    // Text that isn't JSON is treated as an error message, which the client throws if the status
    // is a failure too.
    return { error: text };
  }
}

interface Check {
  step: Step;
  /** Prefix of text keys that end in "Ready", "Warning" or "Failed". */
  text: string;
  run(): Promise<unknown>;
  /**
   * Makes the details of a success; those of a failure are the error's text.
   */
  describe?(answer: unknown): string;
  /** A failure is only a warning, because the browser may still work. */
  isOptional?: true;
}

/**
 * The order matters, because the run ends at the first error: no page is opened if the browser
 * can't start.
 */
function listChecks(call: Call, profile?: string): Check[] {
  // The name is encoded, so "a b" gives "?profile=a%20b". Without a profile, the paths have no
  // query.
  const query = profile ? `?profile=${encodeURIComponent(profile)}` : '';
  const post = { method: 'POST', timeoutMs: START_TIMEOUT_MS };
  const page = { headers: { 'Content-Type': 'application/json' }, body: JSON.stringify({ url: TEST_PAGE }) };
  return [
    {
      step: Step.Profiles,
      text: 'browserDiagnosticProfiles',
      run: () => call('/profiles'),
      // An answer of another shape counts as 0 profiles and is not a failure.
      describe: answer => String(isRecord(answer) && Array.isArray(answer.profiles) ? answer.profiles.length : 0),
    },
    { step: Step.BrowserStatus, text: 'browserDiagnosticStatus', run: () => call(`/${query}`), isOptional: true },
    { step: Step.BrowserStart, text: 'browserDiagnosticStart', run: () => call(`/start${query}`, post) },
    {
      step: Step.OpenTestPage,
      text: 'browserDiagnosticOpenPage',
      run: () => call(`/tabs/open${query}`, { ...post, ...page }),
    },
  ];
}

/**
 * Turns a failure of run or describe into a record, so the caller needs no catch.
 */
async function runCheck({ step, text, run, describe, isOptional }: Check): Promise<BrowserDiagnosticRecord> {
  try {
    const answer = await run();
    return { step, status: Status.Success, message: `${text}Ready`, ...(describe && { details: describe(answer) }) };
  } catch (error) {
    const details = errorText(error);
    if (isOptional) return { step, status: Status.Warning, message: `${text}Warning`, details };
    return { step, status: Status.Error, message: `${text}Failed`, details };
  }
}

/** Tests each step of a browser task, so that the settings can show which one fails. */
export async function testBrowser(engine: Engine, profile?: string): Promise<BrowserDiagnosticResult> {
  const { phase, message: details } = engine.getStatus();
  if (phase !== OpenClawEnginePhase.Running) {
    const message = 'browserDiagnosticGatewayNotRunning';
    const step: BrowserDiagnosticRecord = {
      step: Step.GatewayStatus,
      status: Status.Error,
      message,
      ...(details && { details }),
    };
    // An empty message also falls back to the fixed text, and the record above then has no
    // details.
    return { success: false, steps: [step], error: details || 'OpenClaw gateway is not running.' };
  }
  const steps: BrowserDiagnosticRecord[] = [
    { step: Step.GatewayStatus, status: Status.Success, message: 'browserDiagnosticGatewayReady' },
  ];
  for (const check of listChecks(createBrowserControlClient(engine), profile)) {
    const step = await runCheck(check);
    steps.push(step);
    // A warning doesn't end the run. The error is repeated beside the steps, so it can be read
    // without searching them.
    if (step.status === Status.Error) return { success: false, steps, error: step.details };
  }
  return { success: true, steps };
}
