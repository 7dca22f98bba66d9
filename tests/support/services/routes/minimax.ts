/*
 * Plays a sign-in by user code with PKCE, and a messages route that takes the resulting tokens.
 * `/oauth/code` stores the client's challenge under a new user code, the POST to `/oauth/page`
 * marks that code as allowed, and `/oauth/token` hands out tokens once the verifier fits and the
 * user has agreed. The state belongs to the call of `minimax`, so both hosts share it.
 */
import { createHash, randomUUID } from 'node:crypto';
import type { Subject, SubjectContext } from '../subject';

/** The sign-in of MiniMax in both regions, and its models for whoever is signed in. */
export function minimax({ answerByModel }: SubjectContext) {
  /** By the code that the user enters. */
  const logins = new Map<string, { challenge: string; isAllowed: boolean }>();
  const accessTokens = new Set<string>();

  const control = {
    tokenLifetimeMs: 24 * 3_600_000,
    /** The tokens of before are refused from now on. */
    expireTokens: () => accessTokens.clear(),
    /** Every secret that was handed out. */
    secrets: [] as string[],
  };
  const newSecret = (prefix: string) => {
    const secret = prefix + randomUUID();
    control.secrets.push(secret);
    return secret;
  };

  return {
    hosts: ['api.minimaxi.com', 'api.minimax.io'],
    control,
    register(app) {
      app.post('/oauth/code', request => {
        const { state, code_challenge: challenge } = request.body as Record<string, string>;
        const userCode = newSecret('').slice(0, 8).toUpperCase();
        // The user code is a shortened, upper-case piece of the UUID, so a search for the recorded
        // UUID wouldn't find it. It is recorded separately.
        control.secrets.push(userCode);
        logins.set(userCode, { challenge: challenge!, isAllowed: false });
        // Using the host of the request keeps the user in the region where the sign-in began.
        const verificationUri = `https://${request.host}/oauth/page?user_code=${userCode}`;
        const expires = Date.now() + 300_000;
        // `expired_in` is a point in time in epoch milliseconds, here five minutes ahead, and not
        // a duration.
        return { user_code: userCode, verification_uri: verificationUri, state, interval: 200, expired_in: expires };
      });
      app.get('/oauth/page', (_request, reply) =>
        reply
          .type('text/html')
          .send('<!doctype html><title>MiniMax</title><form method="post"><button>Authorize</button></form>'),
      );
      app.post('/oauth/page', (request, reply) => {
        const { user_code: userCode } = request.query as Record<string, string>;
        // Needs a code that `/oauth/code` has issued. For another one `get` gives undefined and
        // the assignment throws.
        logins.get(userCode!)!.isAllowed = true;
        return reply.type('text/html').send('<!doctype html><title>MiniMax</title>You are signed in.');
      });
      app.post('/oauth/token', request => {
        const { user_code: userCode, code_verifier: verifier = '' } = request.body as Record<string, string>;
        const login = logins.get(userCode!);
        // The challenge has to be the SHA-256 hash of the verifier in base64url. An unknown code
        // has no challenge and fails the comparison too.
        const isOurs = login?.challenge === createHash('sha256').update(verifier).digest('base64url');
        if (!login || !isOurs) return { status: 'error', base_resp: { status_msg: 'The code is not valid' } };
        if (!login.isAllowed) return { status: 'pending' };
        const accessToken = newSecret('minimax-access-');
        accessTokens.add(accessToken);
        // The lifetime is only announced to the client. An issued token is refused here once
        // `expireTokens` has emptied the set, whatever the clock says.
        return {
          status: 'success',
          access_token: accessToken,
          refresh_token: newSecret('minimax-refresh-'),
          expired_in: Date.now() + control.tokenLifetimeMs,
          resource_url: `${request.host}/anthropic`,
        };
      });
      app.post('/anthropic/v1/messages', (request, reply) => {
        const { authorization, 'x-api-key': key } = request.headers;
        // `x-api-key` counts only when there is no `authorization` header.
        const token = authorization?.replace('Bearer ', '') ?? String(key);
        // Whoever uses a key has no token of the sign-in.
        const isRefused = token.startsWith('minimax-access-') && !accessTokens.has(token);
        if (!isRefused) return answerByModel(request, reply);
        return reply
          .code(401)
          .send({ type: 'error', error: { type: 'authentication_error', message: 'token expired' } });
      });
    },
  } satisfies Subject;
}
