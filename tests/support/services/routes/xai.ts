/*
 * Serves the sign-in on the issuer's host and a responses route on the API host, with one
 * `identity` behind both.
 */
import { getProviderSignIns } from '@shared/accounts/providerSignIn';
import { createIdentityProvider } from '../identityProvider';
import type { Subject, SubjectContext } from '../subject';

export const XAI_CLIENT = { clientId: 'workbench', scope: 'openid profile email offline_access' };

/** Signing in to xAI, in the browser or with a code. */
export function xai({ answerByModel }: SubjectContext) {
  const { issuer, redirectUri } = getProviderSignIns({}).xai;
  const identity = createIdentityProvider({
    issuer,
    redirectUri,
    clientId: XAI_CLIENT.clientId,
    api: 'https://api.x.ai',
  });
  const { hostname } = new URL(issuer);
  return {
    hosts: [hostname, 'api.x.ai'],
    control: identity.control,
    register(app, host) {
      if (host === hostname) return identity.register(app);
      app.post('/v1/responses', (request, reply) => {
        const { authorization = '' } = request.headers;
        // Whoever uses a key has no token of the sign-in.
        const isKey = authorization.split('.').length < 3;
        // `Bearer a.b.c` splits at its dots into three parts, as a JWT does, and has to be signed
        // in. `Bearer abc` gives one part and passes as a key.
        if (isKey || identity.isSignedIn(authorization)) return answerByModel(request, reply);
        return reply.code(401).send({ error: 'The token is expired' });
      });
    },
  } satisfies Subject;
}
