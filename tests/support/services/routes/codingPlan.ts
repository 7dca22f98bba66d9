/*
 * Plays a website that shows a signed-in user the keys of their plans, and the model API that
 * takes those keys. The sign-in has an order: `/api/auth/csrf` gives a token as body and cookie,
 * `/api/auth/callback/credentials` checks it along with the password and sets the session cookie,
 * and that cookie opens the list of keys. `sessions` guards the website and `validKeys` the routes
 * under `/v1`, so clearing one leaves the other working.
 */
import { randomUUID } from 'node:crypto';
import { KELVRA_CODING_BASE_URL } from '@shared/serviceAddresses';
import type { FastifyReply, FastifyRequest } from 'fastify';
import type { Subject, SubjectContext } from '../subject';

const SESSION_COOKIE = 'session-token';

/** The website of the coding plan, and the models that its keys open. */
export function codingPlan({ answerByModel }: SubjectContext) {
  // `revokeKeys` and `endSessions` use sets that are declared further down, so they can be called
  // only once `codingPlan` has run past those declarations.
  const control = {
    email: 'ann@example.com',
    password: 'correct horse',
    name: 'Ann',
    /** Every secret that was handed out, and the password. */
    secrets: ['correct horse'],
    models: [
      { id: 'vorlo-5.1', display_name: 'Vorlo 5.1', context_length: 200_000 },
      { id: 'vorlo-5.2', display_name: 'Vorlo 5.2', context_length: 400_000 },
    ],
    /** The models refuse the keys of before. The website still lists them. */
    revokeKeys: () => validKeys.clear(),
    /** The website forgets who is signed in. */
    endSessions: () => sessions.clear(),
    keys: {} as Record<'team' | 'laptop' | 'spare', string>,
  };
  const newSecret = (prefix: string) => {
    const secret = prefix + randomUUID();
    control.secrets.push(secret);
    return secret;
  };
  // The keys are filled in after `control` exists, because `newSecret` pushes to
  // `control.secrets`.
  control.keys = { team: newSecret('sk-plan-'), laptop: newSecret('sk-plan-'), spare: newSecret('sk-plan-') };
  // Holds its own copy of the key strings. A later change to `control.keys` alters what the
  // website lists, but not what the models accept.
  const validKeys = new Set(Object.values(control.keys));
  const sessions = new Set<string>();
  const csrfTokens = new Set<string>();

  // The prefix `sk-plan-` is exactly eight characters long, so the masked form shows the prefix,
  // an ellipsis and the last four characters.
  const key = (tokenId: number, name: string, keyFull: string) => ({
    tokenId,
    name,
    keyFull,
    keyMasked: `${keyFull.slice(0, 8)}…${keyFull.slice(-4)}`,
    boundAt: '2026-01-02T03:04:05Z',
    owner: control.email,
  });
  const inHours = (hours: number) => new Date(Date.now() + hours * 3_600_000).toISOString();
  // Built anew for each request, so the times stay ahead of the clock. The figures agree with each
  // other: 18,750 of 50,000 used is 37.5 percent, and 1200 of 5000 is 24. The second plan covers
  // the case without expiry, quota, windows and keys.
  const listPlans = () => [
    {
      planName: 'Pro',
      expiresAt: inHours(24 * 30),
      calls: 1234,
      quota: { granted: 50_000, remaining: 31_250, usedPercent: 37.5 },
      windows: {
        fiveHour: { used: 1200, limit: 5000, usedPercent: 24, resetAt: inHours(3) },
        weekly: { usedPercent: 83.6, resetAt: inHours(70) },
      },
      keys: [key(7, 'Team', control.keys.team), key(8, 'Laptop', control.keys.laptop)],
    },
    { planName: 'Trial', expiresAt: null, calls: 0, windows: {}, keys: [] },
  ];

  // The equals sign in the search keeps a longer cookie name with the same beginning from
  // matching. A missing cookie gives an empty string, which is in none of the sets.
  const cookieOf = ({ headers }: FastifyRequest, name: string) =>
    headers.cookie
      ?.split('; ')
      .find(cookie => cookie.startsWith(`${name}=`))
      ?.slice(name.length + 1) ?? '';
  const isSignedIn = (request: FastifyRequest) => sessions.has(cookieOf(request, SESSION_COOKIE));
  // The token must have been issued here and also match the cookie. It isn't used up, so the same
  // one serves for signing in and out.
  const isFromForm = (request: FastifyRequest) => {
    const { csrfToken } = request.body as { csrfToken: string };
    return csrfTokens.has(csrfToken) && cookieOf(request, 'csrf-token') === csrfToken;
  };
  const isUser = ({ body }: FastifyRequest) => {
    const { email, password } = body as Record<string, string>;
    return email === control.email && password === control.password;
  };
  // `more` is appended as it is, so it has to bring its own leading semicolon.
  const setCookie = (reply: FastifyReply, name: string, value: string, more = '') =>
    reply.header('set-cookie', `${name}=${value}; Path=/; HttpOnly; Secure; SameSite=Lax${more}`);
  const needsKey = async ({ headers }: FastifyRequest, reply: FastifyReply) => {
    const given = headers.authorization?.replace('Bearer ', '') ?? '';
    if (!validKeys.has(given)) return reply.code(401).send({ error: { message: `Invalid API key: ${given}` } });
  };

  return {
    hosts: [new URL(KELVRA_CODING_BASE_URL).hostname],
    control,
    register(app) {
      app.get('/api/auth/csrf', (_request, reply) => {
        const csrfToken = newSecret('csrf-');
        csrfTokens.add(csrfToken);
        setCookie(reply, 'csrf-token', csrfToken);
        return { csrfToken };
      });
      // Only checks the credentials. No session begins here and no cookie is set.
      app.post('/api/v1/user/auth/login', request =>
        isUser(request) ? { code: 0, data: {} } : { code: 40001, message: 'Wrong e-mail or password' },
      );
      app.post('/api/auth/callback/credentials', (request, reply) => {
        const { callbackUrl } = request.body as { callbackUrl: string };
        // A failure is told by the address, not by the status. `login` is joined on directly, so
        // `callbackUrl` has to end in a slash.
        if (!isFromForm(request) || !isUser(request)) return { url: `${callbackUrl}login?error=CredentialsSignin` };
        const session = newSecret('session-');
        sessions.add(session);
        // 2,592,000 seconds are 30 days. This binds the browser alone, as `sessions` keeps no
        // times.
        setCookie(reply, SESSION_COOKIE, session, '; Max-Age=2592000');
        return { url: callbackUrl };
      });
      app.get('/api/auth/session', request =>
        isSignedIn(request) ? { user: { id: 42, email: control.email, name: control.name } } : {},
      );
      app.post('/api/auth/signout', (request, reply) => {
        if (isFromForm(request)) sessions.delete(cookieOf(request, SESSION_COOKIE));
        return reply.redirect('/');
      });
      app.get('/api/v1/user/plan-keys', request =>
        isSignedIn(request)
          ? { code: 0, data: { plans: listPlans(), unboundKeys: [key(9, 'Spare', control.keys.spare)] } }
          : { code: 40100, message: 'Please sign in' },
      );
      app.get('/v1/models', { preHandler: needsKey }, () => ({ object: 'list', data: control.models }));
      app.post('/v1/chat/completions', { preHandler: needsKey }, answerByModel);
    },
  } satisfies Subject;
}
