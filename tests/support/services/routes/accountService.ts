/*
 * Plays a sign-in and credit service whose whole state lives in memory, inside one call of
 * `accountService`. A POST to `/login` makes a one-time code, `/api/auth/exchange` turns it into a
 * session with an access and a refresh token, and the routes under `own` find that session again
 * by its bearer token. The routes read `control` anew for each request, so a change made there
 * counts from the next request on.
 */
import { randomUUID } from 'node:crypto';
import type { FastifyReply, FastifyRequest } from 'fastify';
import type { Subject, SubjectContext } from '../subject';

interface User {
  userId: string;
  nickname: string;
}

interface Session {
  user: User;
  accessToken: string;
  refreshToken: string;
  /** When the access token ends, in epoch milliseconds. */
  expires: number;
}

const model = (modelId: string, modelName: string) => ({
  modelId,
  modelName,
  provider: 'Kelvra',
  apiFormat: 'openai',
  supportsImage: true,
  supportsThinking: true,
  contextWindow: 200_000,
  maxTokens: 8_192,
  description: 'For everyday work',
  costMultiplier: 1,
});

/** The maker's account service with the pages of its portal. */
export function accountService({ answerByModel }: SubjectContext) {
  // Codes that still wait for their exchange, with the user each one signs in.
  const codes = new Map<string, User>();
  const sessions = new Set<Session>();
  let refusesRefresh = false;

  const ann: User = { userId: 'user-1', nickname: 'Ann' };
  const control = {
    /** Whoever signs in next. */
    user: ann,
    credits: { total: 1_000, used: 250 },
    /** Free credits that the user can claim once. */
    reward: undefined as { campaignCode: string; credits: number; claimDeadline: string } | undefined,
    /** Credits that the user can reset. */
    resets: [] as { campaignCode: string; expiresAt: string }[],
    /** What the sidebar shows to everybody. */
    banners: [] as Record<string, unknown>[],
    models: [model('vorlo-fast', 'Vorlo Fast'), model('vorlo-deep', 'Vorlo Deep')] as Record<string, unknown>[],
    tokenLifetimeMs: 3_600_000,
    /** Every access token is refused from now on, until it is renewed. */
    expireTokens() {
      // Zero lies before the current time, so `sessionOf` skips these sessions. They stay in the
      // set, because `/api/auth/refresh` has to find them by their refresh token.
      for (const session of sessions) session.expires = 0;
    },
    /** The refresh tokens are refused from now on. */
    refuseRefresh() {
      refusesRefresh = true;
    },
    /** Makes a code as the login page does. */
    createCode(): string {
      const code = randomUUID();
      // The user is bound to the code here. Putting somebody else in `control.user` later doesn't
      // change whom this code signs in.
      codes.set(code, control.user);
      control.secrets.push(code);
      return code;
    },
    /** Every secret that was handed out. */
    secrets: [] as string[],
  };

  const openSession = (user: User) => {
    // The access token and the zero only fill the fields: `renew` replaces both before anything is
    // handed out. The refresh token made here is kept.
    const session = { user, accessToken: randomUUID(), refreshToken: randomUUID(), expires: 0 };
    sessions.add(session);
    return renew(session);
  };
  // Changes the session in place, so the former access token stops matching at once while the
  // refresh token stays the same. That refresh token is pushed again at each renewal, so
  // `control.secrets` can hold duplicates.
  const renew = (session: Session) => {
    session.accessToken = randomUUID();
    session.expires = Date.now() + control.tokenLifetimeMs;
    control.secrets.push(session.accessToken, session.refreshToken);
    const { accessToken, refreshToken } = session;
    return { accessToken, refreshToken };
  };
  // Gives undefined for a missing header, an unknown token or one that has ended. A token whose
  // `expires` equals the current millisecond has already ended.
  const sessionOf = ({ headers }: FastifyRequest) =>
    [...sessions].find(
      ({ accessToken, expires }) => headers.authorization === `Bearer ${accessToken}` && expires > Date.now(),
    );
  const creditsOf = () => ({ freeCreditsTotal: control.credits.total, freeCreditsUsed: control.credits.used });

  // Returning the sent reply ends the request in the hook. The handlers behind it can therefore
  // rely on `sessionOf(request)!`.
  const needsToken = async (request: FastifyRequest, reply: FastifyReply) => {
    if (!sessionOf(request)) return reply.code(401).send({ code: 40100, message: 'Sign in again' });
  };
  const good = (data: unknown) => ({ code: 0, message: 'ok', data });

  return {
    hosts: ['127.0.0.1'],
    control,
    register(app) {
      app.get('/login', (request, reply) => {
        const { electronLogin } = request.query as Record<string, string>;
        // The form has no action, so the browser posts to the same address with its query, which
        // brings `redirect_uri` and `state` to the POST route.
        const body = electronLogin ? 'Signed in' : '<form method="post"><button>Sign in</button></form>';
        return reply.type('text/html').send(`<!doctype html><title>Account</title>${body}`);
      });
      app.post('/login', (request, reply) => {
        const { redirect_uri, state = '' } = request.query as Record<string, string>;
        const target = new URL(redirect_uri ?? 'vudizizad://auth/callback');
        target.searchParams.set('code', control.createCode());
        target.searchParams.set('state', state);
        return reply.redirect(target.href);
      });
      app.post('/api/auth/exchange', request => {
        const { authCode } = request.body as Record<string, string>;
        const user = codes.get(authCode!);
        // Refusals like this one come with HTTP status 200. The caller has to look at `code`,
        // which is 0 only in the answers of `good`.
        if (!user) return { code: 40001, message: 'This code is not valid any more' };
        // A code works once: a second exchange finds no user.
        codes.delete(authCode!);
        return good({ ...openSession(user), user, quota: creditsOf() });
      });
      app.post('/api/auth/refresh', (request, reply) => {
        const { refreshToken } = request.body as Record<string, string>;
        const session = [...sessions].find(each => each.refreshToken === refreshToken);
        if (!session || refusesRefresh) return reply.code(401).send({ code: 40101, message: 'Sign in again' });
        return good(renew(session));
      });
      app.post('/api/auth/logout', request => {
        const session = sessionOf(request);
        if (session) sessions.delete(session);
        return good({});
      });
      app.get('/api/models/pricing-catalog', () => good({ textModels: control.models }));
      app.get('/api/client-banners/active', () => good(control.banners));
      app.get('/api/analytics/events', () => good({}));
      app.get('/api/desktop/login-url', request => good({ value: `http://${request.host}/login` }));

      // The nested `register` gives the hook its own scope, so the routes above stay open without
      // a token.
      app.register(async own => {
        own.addHook('preHandler', needsToken);
        own.get('/api/user/profile', request => good(sessionOf(request)!.user));
        own.get('/api/user/quota', () => good(creditsOf()));
        own.get('/api/user/profile-summary', request => {
          const { total, used } = control.credits;
          // With the starting credits this leaves 1000 - 250 = 750.
          const free = { type: 'free', label: '免费积分', labelEn: 'Free credits', creditsRemaining: total - used };
          const { reward, resets } = control;
          const hasCampaign = reward || resets.length > 0;
          // Without a reward and without resets this is `false`, and the answer carries that value
          // instead of an object.
          const creditsResetCampaign = hasCampaign && {
            resetEntitlements: resets,
            freeCreditsRewards: reward ? [reward] : [],
          };
          return good({ id: sessionOf(request)!.user.userId, creditItems: [free], creditsResetCampaign });
        });
        own.post('/api/credits-reset-campaign/free-credits/claim', request => {
          const { reward } = control;
          if (reward?.campaignCode !== (request.body as Record<string, string>).campaignCode) {
            return { code: 40002, message: 'This reward has ended' };
          }
          // Clearing the reward makes a second claim of the same code fail. The local `reward`
          // still holds its data for the lines below: 500 credits raise a total of 1000 to 1500.
          control.reward = undefined;
          control.credits.total += reward!.credits;
          return good({ creditsGranted: reward!.credits, expiresAt: reward!.claimDeadline });
        });
        own.get('/api/models/available', () => good(control.models));
        own.post('/api/proxy/*', answerByModel);
      });
    },
  } satisfies Subject;
}
