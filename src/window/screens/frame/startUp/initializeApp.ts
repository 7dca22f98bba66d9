/*
 * Brings the application from a bare page to a state in which the frame can be drawn.
 * `initializeApp` wraps `runSteps` with timing and error logging; `runSteps` does the work and
 * returns what the frame needs to know. Configuration comes first, because language, typography,
 * models and account build on it. Most results do not travel through return values but land in the
 * services and the shared store. Account, agents and typed texts load side by side, and a few late
 * services are started without being awaited.
 */
import { errorText } from '@shared/errorText';
import { ProviderAuthType, ProviderName } from '@shared/providers';
import { withTimeLimit } from '@shared/withTimeLimit';
import { agentService } from '@window/services/agents';
import { activateCurrentAgentSkills } from '@window/services/agents/skills';
import { reportAnalytics } from '@window/services/analytics';
import { configureApiService } from '@window/services/apiService';
import { authService } from '@window/services/auth';
import { isOffered } from '@window/services/capabilities';
import { configService } from '@window/services/config';
import { coworkService } from '@window/services/cowork';
import { restoreTypedTexts } from '@window/services/cowork/keptTexts';
import { i18nService } from '@window/services/i18n';
import { kitService } from '@window/services/kits';
import { log } from '@window/services/log';
import { buildProviderModels, findDefaultModel } from '@window/services/models/providerModels';
import { hasAgreedToPrivacy } from '@window/services/privacy';
import { scheduledTaskService } from '@window/services/scheduledTasks/scheduledTaskService';
import { themeService } from '@window/services/theme';
import { applyTypographyPreferences } from '@window/services/typography';
import { modelSlice } from '@window/state/modelSlice';
import { store } from '@window/state/store';

// On Windows, virus scanners slow down the first reads.
const INIT_STEP_TIMEOUT_MS_WINDOWS = 30_000;
/**
 * The limit holds for each guarded step by itself, not for the whole start.
 */
const INIT_STEP_TIMEOUT_MS_DEFAULT = 15_000;
/** An account that takes longer appears in the window when it is there. */
const ACCOUNT_PATIENCE_MS = 2_000;

export interface StartedApp {
  enterpriseConfig: unknown;
  hasAgreedToPrivacy: boolean;
}

/** Runs all steps that the frame needs, one after the other, and throws the first error. */
export async function initializeApp(): Promise<StartedApp> {
  const startedAt = performance.now();
  const elapsed = () => Math.round(performance.now() - startedAt);
  // The time is counted from the beginning of the start, so the duration of a step is the
  // difference between two marks.
  const mark = (label: string) => log('info', 'App', `initializeApp: ${label} (+${elapsed()}ms)`);
  try {
    return await runSteps(mark);
  } catch (error) {
    log('error', 'App', `initializeApp FAILED after ${elapsed()}ms: ${errorText(error)}`);
    // Logged here and thrown on, so the caller still learns that the start failed.
    throw error;
  }
}

const wait = (ms: number) => new Promise<void>(resolve => setTimeout(resolve, ms));

/**
 * The label goes into the message of the error, which is how the log shows the step that hung.
 */
const waitWithTimeout = <Result>(step: Promise<Result>, limitMs: number, label: string) =>
  withTimeLimit(step, limitMs, `${label} did not finish within ${limitMs} ms`);

async function runSteps(mark: (label: string) => void): Promise<StartedApp> {
  mark('start');
  const { platform } = window.desktopBridge;
  // Gives style sheets a class such as `platform-linux` to tell the systems apart.
  document.documentElement.classList.add(`platform-${platform}`);
  const stepLimit = platform === 'win32' ? INIT_STEP_TIMEOUT_MS_WINDOWS : INIT_STEP_TIMEOUT_MS_DEFAULT;

  mark('configService.init begin');
  await waitWithTimeout(configService.init(), stepLimit, 'configService.init');
  mark('configService.init done');
  // Null becomes undefined, so the result has one form for no enterprise configuration.
  const enterpriseConfig = (await window.desktopBridge.enterprise.getConfig()) ?? undefined;
  mark('enterprise.getConfig done');
  themeService.initialize();
  mark('themeService done');
  mark('i18nService.initialize begin');
  await waitWithTimeout(i18nService.initialize(), stepLimit, 'i18nService.initialize');
  mark('i18nService.initialize done');
  // Read only after `init` has finished, as the steps below depend on the stored values.
  const config = configService.getConfig();
  applyTypographyPreferences(config);
  configureApiService();
  const minimax = config.providers?.[ProviderName.Minimax];
  // Only leaves a mark in the log; the models are built the same way in either case.
  if (minimax?.enabled && minimax.models && minimax.authType === ProviderAuthType.OAuth) {
    mark('MiniMax OAuth provider resolved to OpenClaw minimax-portal');
  }
  // The user's own models come first: only then can the account tell whether the default model is among them.
  const models = buildProviderModels(config.providers);
  store.dispatch(modelSlice.actions.setAvailableModels(models));
  // With no models this is false, and the default in the store stays as it was.
  const defaultModel = models.length > 0 && findDefaultModel(models, config);
  if (defaultModel) store.dispatch(modelSlice.actions.setDefaultSelectedModel(defaultModel));
  mark('model resolution done');

  mark('authService.init begin');
  // Whichever is first wins: after 2,000 ms the start goes on while the sign-in continues. A
  // failure within that time ends the start; a later one no longer affects it.
  const account = Promise.race([authService.init(), wait(ACCOUNT_PATIENCE_MS)]);
  // Loaded now so that the first drawing already shows agent and folder. The view reports a failure itself.
  const task = [agentService.loadAgents(), coworkService.loadConfig().catch(() => {}), restoreTypedTexts()];
  // The patience covers the account only. Agents, configuration and typed texts are awaited to
  // their end, and a failure of the agents or the texts ends the start.
  await Promise.all([account, ...task]);
  mark('authService.init done');
  // Needs the agents loaded above, so it cannot move before the wait.
  activateCurrentAgentSkills();

  // The store may answer late, and nothing waits for it.
  void kitService.showKits();
  if (isOffered('scheduledTasks')) void scheduledTaskService.init();
  const hasAgreed = await hasAgreedToPrivacy();
  mark('privacy check done');
  mark('shell ready');
  // Read after the race, so an account that is still on its way is reported as not logged in.
  const { user } = store.getState().auth;
  reportAnalytics({
    action: 'vudizizad_app_started',
    providerModelCount: models.length,
    hasLoggedInUser: !!user?.zemid,
  });
  return { enterpriseConfig, hasAgreedToPrivacy: hasAgreed };
}
