/*
 * Plays the device sign-in of GitHub and the Copilot API that builds on it. The client gets a
 * device code and polls `/login/oauth/access_token` while the user answers on `/login/device`.
 * Consent yields a GitHub token, which is exchanged for a Copilot token with a limited life, and
 * that one opens `/chat/completions`. Each stage has its own collection, so `revoke` stops new
 * Copilot tokens but leaves those already issued valid.
 */
import { randomUUID } from 'node:crypto';
import type { FastifyReply, FastifyRequest } from 'fastify';
import type { Subject, SubjectContext } from '../subject';

const COPILOT_HOST = 'api.individual.githubcopilot.com';

/** GitHub with its page for device codes, and the Copilot API. */
export function github({ answerByModel }: SubjectContext) {
  /** What the user said to each device code, by the code that they enter. */
  const logins = new Map<string, { deviceCode: string; answer?: 'allow' | 'deny' }>();
  const githubTokens = new Set<string>();
  /** When each Copilot token ends. */
  const copilotTokens = new Map<string, number>();

  const control = {
    user: 'octocat',
    hasSubscription: true,
    tokenLifetimeMs: 30 * 60_000,
    /** The Copilot API refuses all tokens of before. */
    expireTokens: () => copilotTokens.clear(),
    /** The user takes their consent back. */
    revoke: () => githubTokens.clear(),
    /** Every secret that was handed out. */
    secrets: [] as string[],
  };
  const newSecret = (prefix: string) => {
    const secret = prefix + randomUUID();
    control.secrets.push(secret);
    return secret;
  };
  // Takes both schemes, `Bearer` and `token`. A header with neither is used whole, and a missing
  // one gives an empty string.
  const tokenOf = ({ headers }: FastifyRequest) => headers.authorization?.replace(/^(Bearer|token) /, '') ?? '';
  const needsGithubToken = async (request: FastifyRequest, reply: FastifyReply) => {
    if (!githubTokens.has(tokenOf(request))) return reply.code(401).send({ message: 'Bad credentials' });
  };

  return {
    hosts: ['github.com', 'api.github.com', COPILOT_HOST],
    control,
    register(app) {
      app.post('/login/device/code', () => {
        // The first nine characters of a UUID are eight hex digits and a hyphen. `1b9d6bcd-`
        // becomes `1B9D6BCD-`, then `1B9D6BCDX`, and a hyphen in place of the fifth character
        // gives `1B9D-BCDX`.
        const userCode = randomUUID()
          .slice(0, 9)
          .toUpperCase()
          .replace('-', 'X')
          .replace(/^(.{4})./, '$1-');
        const deviceCode = newSecret('device-');
        // A login without `answer` counts as pending until the user decides.
        logins.set(userCode, { deviceCode });
        control.secrets.push(userCode);
        const page = 'https://github.com/login/device';
        // An interval of 0 lets the client poll without a pause.
        return { device_code: deviceCode, user_code: userCode, verification_uri: page, interval: 0, expires_in: 900 };
      });
      app.get('/login/device', (_request, reply) =>
        reply.type('text/html').send(
          `<!doctype html><title>GitHub</title><form method="post"><input name="code" aria-label="Code">
          <button name="answer" value="allow">Authorize</button><button name="answer" value="deny">Cancel</button></form>`,
        ),
      );
      app.post('/login/device', (request, reply) => {
        const { code, answer } = request.body as { code: string; answer: 'allow' | 'deny' };
        const login = logins.get(code);
        if (login) login.answer = answer;
        const outcome = login ? 'Congratulations, you are all set!' : 'This code is wrong.';
        return reply.type('text/html').send(`<!doctype html><title>GitHub</title>${outcome}`);
      });
      app.post('/login/oauth/access_token', request => {
        const { device_code: deviceCode } = request.body as Record<string, string>;
        // The map is keyed by the code that the user enters, but the client polls with the device
        // code, so the values are searched.
        const login = [...logins.values()].find(each => each.deviceCode === deviceCode);
        if (!login) return { error: 'expired_token' };
        // This has to come before the check for `deny`, since a missing answer would otherwise
        // pass as consent. These errors are sent with status 200.
        if (!login.answer) return { error: 'authorization_pending' };
        if (login.answer === 'deny') return { error: 'access_denied' };
        const token = newSecret('gho_');
        githubTokens.add(token);
        return { access_token: token, token_type: 'bearer', scope: 'read:user' };
      });
      app.get('/user', { preHandler: needsGithubToken }, () => ({ login: control.user }));
      app.get('/copilot_internal/v2/token', { preHandler: needsGithubToken }, (_request, reply) => {
        if (!control.hasSubscription) return reply.code(403).send({ message: 'No access to Copilot' });
        const expires = Date.now() + control.tokenLifetimeMs;
        // The map needs the whole string, because the client sends it back whole.
        // `control.secrets` holds only the part before the semicolon.
        const token = `${newSecret('tid=')};proxy-ep=${COPILOT_HOST.replace('api', 'proxy')}`;
        copilotTokens.set(token, expires);
        // `expires` is in milliseconds and the client gets seconds. Rounding down keeps the
        // announced end from lying after the real one.
        return { token, expires_at: Math.floor(expires / 1000) };
      });
      app.post('/chat/completions', (request, reply) => {
        // An unknown token counts as ended at 0, so it gets the same 401 as an expired one.
        const isValid = (copilotTokens.get(tokenOf(request)) ?? 0) > Date.now();
        if (!isValid) return reply.code(401).send('unauthorized: token expired');
        if (!request.headers['copilot-integration-id']) return reply.code(400).send('missing Copilot-Integration-Id');
        return answerByModel(request, reply);
      });
    },
  } satisfies Subject;
}
