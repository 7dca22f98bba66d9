/*
 * Joins a sign-in with the model route that depends on it. `register` splits them by host: the
 * host of the authorization address goes to the identity provider, and the other one gets the
 * responses route. Both use the same `identity`, which decides whether a bearer token is signed
 * in.
 */
import { getProviderSignIns } from '@shared/accounts/providerSignIn';
import { decodeJwtPayload } from '@shared/jwt';
import { createIdentityProvider } from '../identityProvider';
import type { Subject, SubjectContext } from '../subject';

/** Signing in with a ChatGPT account, and the models that come with it. */
export function openai({ answerByModel }: SubjectContext) {
  const { clientId, redirectUri, authorizationEndpoint, tokenEndpoint } = getProviderSignIns({}).openai;
  const { origin: issuer, hostname, pathname: authorization } = new URL(authorizationEndpoint);
  const identity = createIdentityProvider({
    issuer,
    clientId,
    redirectUri,
    api: 'https://chatgpt.com',
    routes: { authorization, token: new URL(tokenEndpoint).pathname },
    claimsOf: user => ({ 'https://api.openai.com/auth': { chatgpt_account_id: `account-of-${user}` } }),
  });
  return {
    hosts: [hostname, 'chatgpt.com'],
    control: identity.control,
    register(app, host) {
      if (host === hostname) return identity.register(app);
      app.post('/backend-api/codex/responses', (request, reply) => {
        if (!identity.isSignedIn(request.headers.authorization)) {
          return reply.code(401).send({ detail: 'The token is expired' });
        }
        const body = request.body as Record<string, unknown>;
        // `instructions` must not be empty, `store` must be exactly `false`, and
        // `max_output_tokens` must be absent, so even a null there is refused.
        const isAsWanted = body.instructions && body.store === false && !('max_output_tokens' in body);
        const { sub } = decodeJwtPayload(request.headers.authorization);
        // The header has to fit the token: a `sub` of `ann` needs `account-of-ann`, the same form
        // that `claimsOf` writes.
        if (!isAsWanted || request.headers['chatgpt-account-id'] !== `account-of-${sub}`) {
          return reply.code(400).send({ detail: 'Unsupported request' });
        }
        return answerByModel(request, reply);
      });
    },
  } satisfies Subject;
}
