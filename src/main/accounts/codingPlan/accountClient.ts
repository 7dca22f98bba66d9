import { CodingPlanAccountErrorCode } from '@shared/codingPlanAccount/constants';
import type {
  CodingPlanAccount,
  CodingPlanAccountResult,
  CodingPlanKey,
  CodingPlanModel,
  CodingPlanOverview,
  CodingPlanSnapshot,
} from '@shared/codingPlanAccount/records';
import { trimmedText } from '@shared/cowork/text';
import { isRecord, parseJson, recordOf, recordsOf } from '@shared/json';
import { parseUrl } from '@shared/url';

const { InvalidCredentials, InvalidRequest, Network, NotAuthenticated, PlanKeyRejected, Server } =
  CodingPlanAccountErrorCode;

const TIME_LIMIT_MS = 30_000;
/** The service's own code for a session that has ended. */
const SESSION_ENDED = 40100;
const JSON_ACCEPTED = { Accept: 'application/json' };
const FORM = { 'Content-Type': 'application/x-www-form-urlencoded' };

type Fields = Record<string, unknown>;

/** As the service gives it: the keys contain the whole key. */
interface OverviewWithSecrets {
  account: CodingPlanAccount | null;
  overview: Fields | null;
}

/** Ends an operation with a reason that the window can explain. */
class Refusal extends Error {
  constructor(
    readonly errorCode: CodingPlanAccountErrorCode,
    readonly said?: string,
  ) {
    super(errorCode);
  }
}

export interface CodingPlanAccountClientOptions {
  /** Keeps the cookies of the service. Requests with `credentials: 'omit'` go without them. */
  fetch(url: string, init: RequestInit): Promise<Response>;
  getBaseUrl(): string;
}

/** Signs in to the coding plan's website and reads the plans and keys there. Never throws, and logs nothing. */
export class CodingPlanAccountClient {
  constructor(private readonly options: CodingPlanAccountClientOptions) {}

  /** Returns null if nobody is signed in. */
  getAccount(): Promise<CodingPlanAccountResult<CodingPlanAccount | null>> {
    return settle(() => this.getSessionAccount());
  }

  login(email: string, password: string): Promise<CodingPlanAccountResult<CodingPlanAccount>> {
    return settle(async () => {
      const credentials = { email: email.trim(), password };
      if (!credentials.email || !password) throw new Refusal(InvalidRequest);
      const csrfToken = await this.getCsrfToken();
      if (!csrfToken) throw new Refusal(Server);

      const login = await this.send('/api/v1/user/auth/login', {
        method: 'POST',
        headers: { ...JSON_ACCEPTED, 'Content-Type': 'application/json' },
        body: JSON.stringify(credentials),
      });
      const isAccepted = login.ok && (await readJson(login)).code === 0;
      if (!isAccepted) throw new Refusal(login.status >= 500 ? Server : InvalidCredentials);

      const callback = await this.send('/api/auth/callback/credentials', {
        method: 'POST',
        headers: { ...JSON_ACCEPTED, ...FORM, 'X-Auth-Return-Redirect': '1' },
        body: new URLSearchParams({ csrfToken, ...credentials, callbackUrl: `${this.baseUrl}/` }).toString(),
      });
      if (callback.status >= 500) throw new Refusal(Server);
      const { url } = await readJson(callback);
      if (!callback.ok || typeof url !== 'string' || hasAuthError(url)) throw new Refusal(InvalidCredentials);

      const account = await this.getSessionAccount();
      if (!account) throw new Refusal(InvalidCredentials);
      return account;
    });
  }

  getOverview(): Promise<CodingPlanAccountResult<CodingPlanSnapshot>> {
    return settle(async () => {
      const { account, overview } = await this.getOverviewWithSecrets();
      return { account, overview: overview && sanitizeOverview(overview) };
    });
  }

  /** Returns the whole key and what it can be used for. Only for the main process. */
  prepareConfiguration(
    tokenId: number,
  ): Promise<CodingPlanAccountResult<{ apiKey: string; models: CodingPlanModel[]; tokenId: number }>> {
    return settle(async () => {
      if (!isTokenId(tokenId)) throw new Refusal(InvalidRequest);
      const { overview } = await this.getOverviewWithSecrets();
      if (!overview) throw new Refusal(NotAuthenticated);
      const keys = [
        ...recordsOf(overview.plans).flatMap(plan => recordsOf(plan.keys)),
        ...recordsOf(overview.unboundKeys),
      ];
      const apiKey = trimmedText(keys.find(key => key.tokenId === tokenId)?.keyFull);
      if (!apiKey) throw new Refusal(PlanKeyRejected);
      return { apiKey, models: await this.listModels(apiKey), tokenId };
    });
  }

  getModelsForKey(apiKey: string): Promise<CodingPlanAccountResult<CodingPlanModel[]>> {
    return settle(() => this.listModels(apiKey));
  }

  logout(): Promise<CodingPlanAccountResult<null>> {
    return settle(async () => {
      const csrfToken = await this.getCsrfToken();
      if (csrfToken) {
        await this.send('/api/auth/signout', {
          method: 'POST',
          headers: FORM,
          redirect: 'manual',
          body: new URLSearchParams({ csrfToken, redirectTo: `${this.baseUrl}/` }).toString(),
        });
      }
      if (await this.getSessionAccount()) throw new Refusal(Server);
      return null;
    });
  }

  private get baseUrl(): string {
    return this.options.getBaseUrl().trim().replace(/\/+$/, '');
  }

  private send(path: string, init: RequestInit = {}): Promise<Response> {
    const signal = AbortSignal.timeout(TIME_LIMIT_MS);
    return this.options.fetch(this.baseUrl + path, { method: 'GET', headers: JSON_ACCEPTED, signal, ...init });
  }

  private async getCsrfToken(): Promise<string> {
    const answer = await this.send('/api/auth/csrf');
    return answer.ok ? trimmedText((await readJson(answer)).csrfToken) : '';
  }

  private async getSessionAccount(): Promise<CodingPlanAccount | null> {
    const answer = await this.send('/api/auth/session');
    return answer.ok ? readAccount((await readJson(answer)).user) : null;
  }

  private async getOverviewWithSecrets(): Promise<OverviewWithSecrets> {
    const account = await this.getSessionAccount();
    if (!account) return { account: null, overview: null };
    const answer = await this.send('/api/v1/user/plan-keys');
    const { code, data, message } = await readJson(answer);
    if (answer.status === 401 || code === SESSION_ENDED) throw new Refusal(NotAuthenticated);
    if (!answer.ok || code !== 0 || !isRecord(data)) throw new Refusal(Server, trimmedText(message));
    return { account, overview: data };
  }

  /** Without cookies, so that the key alone has to open the models. */
  private async listModels(key: string): Promise<CodingPlanModel[]> {
    const apiKey = key.trim();
    if (!apiKey) throw new Refusal(InvalidRequest);
    const headers = { ...JSON_ACCEPTED, Authorization: `Bearer ${apiKey}` };
    const answer = await this.send('/v1/models', { headers, credentials: 'omit' });
    const models = answer.ok ? recordsOf((await readJson(answer)).data).flatMap(readModel) : [];
    if (models.length === 0) throw new Refusal(PlanKeyRejected);
    return models;
  }
}

const isTokenId = (value: unknown): value is number => Number.isSafeInteger(value) && Number(value) > 0;

async function settle<Data>(work: () => Promise<Data>): Promise<CodingPlanAccountResult<Data>> {
  try {
    return { success: true, data: await work() };
  } catch (error) {
    if (!(error instanceof Refusal)) return { success: false, errorCode: Network };
    const { errorCode, said } = error;
    return { success: false, errorCode, ...(said && { message: said }) };
  }
}

/** Returns an empty record for whatever is no JSON object. */
async function readJson(answer: Response): Promise<Fields> {
  return recordOf(parseJson(await answer.text()));
}

function hasAuthError(address: string): boolean {
  const url = parseUrl(address);
  return !url || url.searchParams.has('error');
}

function readAccount(user: unknown): CodingPlanAccount | null {
  if (!isRecord(user)) return null;
  const email = trimmedText(user.email ?? user.username);
  if (!email) return null;
  const id = user.id ?? user.userId;
  return {
    id: typeof id === 'string' || typeof id === 'number' ? String(id) : email,
    email,
    name: trimmedText(user.name) || email,
  };
}

function readModel({ id, display_name, context_length }: Fields): CodingPlanModel[] {
  const modelId = trimmedText(id);
  if (!modelId) return [];
  const hasSize = typeof context_length === 'number' && context_length > 0;
  return [
    { id: modelId, name: trimmedText(display_name) || modelId, ...(hasSize && { contextWindow: context_length }) },
  ];
}

/** Removes the whole keys. */
function sanitizeOverview(overview: Fields): CodingPlanOverview {
  const plans = recordsOf(overview.plans).map(plan => ({
    ...plan,
    planName: trimmedText(plan.planName),
    keys: sanitizeKeys(plan.keys),
  }));
  return { ...overview, plans, unboundKeys: sanitizeKeys(overview.unboundKeys) } as CodingPlanOverview;
}

const sanitizeKeys = (keys: unknown): CodingPlanKey[] =>
  recordsOf(keys).flatMap(({ tokenId, name, keyMasked, boundAt }) =>
    isTokenId(tokenId) ? [{ tokenId, name: trimmedText(name), keyMasked: trimmedText(keyMasked), boundAt }] : [],
  );
