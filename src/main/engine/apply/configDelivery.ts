/*
 * Sends the written configuration file to the gateway over RPC and reports how that went. The file
 * is sent with the hash of the configuration the gateway has now, and a conflict over that hash is
 * tried once more. Every other failure on the way is thrown as an error with a readable prefix,
 * and one place turns it into a fallback. A fallback asks for a deferred restart, limited by a
 * time that the object remembers, so one instance must be kept for all deliveries.
 */
import { errorText } from '@shared/errorText';
import { OpenClawEnginePhase } from '@shared/openclawEngine/records';
import type { GatewayRpcClient } from '../types';

const CONFIG_GET_TIMEOUT_MS = 10_000;
const CONFIG_SET_TIMEOUT_MS = 15_000;
const FALLBACK_RESTART_MIN_INTERVAL_MS = 10 * 60 * 1000;

export interface OpenClawConfigDeliveryInput {
  reason: string;
  gatewayPhase: OpenClawEnginePhase;
  readConfigFile(): string;
  ensureRpcClient(): Promise<GatewayRpcClient | null>;
  scheduleDeferredRestart(reason: string): void;
}

export interface OpenClawConfigDeliveryResult {
  /**
   * `rpc`: the gateway has applied the file. `skipped`: the gateway is not running and will read it later. `fallback`:
   * a restart is needed.
   */
  mode: 'rpc' | 'skipped' | 'fallback';
  detail: string;
  restartScheduled: boolean;
  elapsedMs: number;
}

/**
 * Applies the written file to a running gateway. The gateway also watches the file, but can miss a change right after
 * its start. Only its answer is reliable.
 */
export class ConfigDelivery {
  /**
   * Makes the time since the last restart infinite at first, so the first fallback is never held
   * back.
   */
  private lastFallbackRestartAtMs = Number.NEGATIVE_INFINITY;

  /** Never throws. If this fails the gateway is restarted, but at most every ten minutes. */
  async deliverOpenClawConfigToGateway(input: OpenClawConfigDeliveryInput): Promise<OpenClawConfigDeliveryResult> {
    const startedAt = Date.now();
    // The error's message becomes the detail of the result, which is why the steps below put their
    // own name in front of it.
    const outcome = await this.deliver(input).catch(error => this.fallBack(input, error.message));
    const result = { ...outcome, elapsedMs: Date.now() - startedAt };
    const { mode, detail, restartScheduled, elapsedMs } = result;
    console[mode === 'fallback' ? 'warn' : 'log'](
      `[ConfigDelivery] mode=${mode} reason=${input.reason} detail=${detail} restartScheduled=${restartScheduled} elapsedMs=${elapsedMs}`,
    );
    return result;
  }

  private async deliver(input: OpenClawConfigDeliveryInput) {
    const { gatewayPhase } = input;
    // A starting gateway is tried too, since it may have read the file before this change.
    if (gatewayPhase !== OpenClawEnginePhase.Running && gatewayPhase !== OpenClawEnginePhase.Starting) {
      const detail = `gateway not running (phase=${gatewayPhase}); config loads at next start`;
      return { mode: 'skipped' as const, detail, restartScheduled: false };
    }
    // The read is synchronous. The async function gives `named` the promise it expects, and a read
    // error gets the prefix as well.
    const raw = await named('config file read failed', async () => input.readConfigFile());
    // An empty file, or one with only white space, is never sent; it leads to the fallback.
    if (!raw.trim()) throw new Error('config file is empty');
    const client = await named('gateway client unavailable', () => input.ensureRpcClient());
    if (!client) throw new Error('gateway client unavailable');
    const detail = await pushWithRetry(client, raw);
    return { mode: 'rpc' as const, detail, restartScheduled: false };
  }

  private fallBack({ reason, scheduleDeferredRestart }: OpenClawConfigDeliveryInput, detail: string) {
    // `performance.now()` is not moved by changes of the system clock, so such a change cannot
    // shorten or stretch the interval.
    const sinceLast = performance.now() - this.lastFallbackRestartAtMs;
    if (sinceLast < FALLBACK_RESTART_MIN_INTERVAL_MS) {
      const limited = `${detail}; restart rate-limited (${Math.round(sinceLast / 1000)}s since last)`;
      return { mode: 'fallback' as const, detail: limited, restartScheduled: false };
    }
    // Set only when a restart is really scheduled. Limited attempts leave it alone, so repeated
    // failures cannot put off the next restart for ever.
    this.lastFallbackRestartAtMs = performance.now();
    scheduleDeferredRestart(`config-delivery-fallback:${reason}`);
    return { mode: 'fallback' as const, detail, restartScheduled: true };
  }
}

async function pushWithRetry(client: GatewayRpcClient, raw: string): Promise<string> {
  try {
    await push(client, raw);
    return 'config.set acked';
  } catch (error) {
    // Another change came between the two requests.
    if (!/base hash|changed since last load/i.test(String(error))) {
      // Covers errors of `config.get` as well, because `push` makes both requests.
      throw new Error(`config.set failed: ${describeError(error)}`);
    }
  }
  // `push` asks for the hash again, so the retry builds on the other writer's change, but it sends
  // the same text. A second conflict is not retried and ends in the fallback.
  await named('config.set retry failed', () => push(client, raw));
  return 'config.set acked after hash retry';
}

async function push(client: GatewayRpcClient, raw: string): Promise<void> {
  const live = await client.request<{ hash?: unknown }>('config.get', {}, { timeoutMs: CONFIG_GET_TIMEOUT_MS });
  // A hash that is missing, blank or not a string becomes an empty text, and spreading that adds
  // no `baseHash` to the request.
  const baseHash = typeof live?.hash === 'string' ? live.hash.trim() : '';
  await client.request('config.set', { raw, ...(baseHash && { baseHash }) }, { timeoutMs: CONFIG_SET_TIMEOUT_MS });
}

/**
 * Puts the name of the step before the error, as in "config file read failed: ...". A result of
 * null passes through, so the caller has to check for it.
 */
async function named<Result>(what: string, run: () => Promise<Result>): Promise<Result> {
  try {
    return await run();
  } catch (error) {
    throw new Error(`${what}: ${describeError(error)}`);
  }
}

/**
 * Keeps a long error from flooding the log and the detail.
 */
const describeError = (error: unknown) => errorText(error).slice(0, 200);
