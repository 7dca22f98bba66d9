import { generateKeyPairSync, randomUUID } from 'node:crypto';
import { jwtExpiry } from '@shared/jwt';
import type { FastifyInstance } from 'fastify';
import Provider, { type Adapter, type AdapterPayload } from 'oidc-provider';

const DAY = 24 * 3_600;

interface IdentityProviderOptions {
  issuer: string;
  clientId: string;
  redirectUri: string;
  /** Where the tokens count. */
  api: string;
  /** The paths of its addresses, where they are not the usual ones. */
  routes?: { authorization: string; token: string };
  /** What the ID token says of a user besides the address. */
  claimsOf?(user: string): Record<string, unknown>;
}

/** A certified sign-in service. Whoever presses the button on its page is signed in as Ann, or as the test says. */
export function createIdentityProvider(options: IdentityProviderOptions) {
  const { issuer, clientId, redirectUri, api, routes, claimsOf = () => ({}) } = options;
  const { privateKey } = generateKeyPairSync('ec', { namedCurve: 'P-256' });
  let user = 'Ann';
  const control = {
    /** From now on, somebody else uses the page. */
    signInAs(name: string) {
      user = name;
      for (const key of records.keys()) if (key.startsWith('Session:')) records.delete(key);
    },
    tokenLifetimeMs: 3_600_000,
    /** Every access token is refused from now on, until it is renewed. */
    expireTokens: () => accessTokens.clear(),
    /** How each token was asked for: "authorization_code", "refresh_token" or by a device code. */
    grants: [] as string[],
    /** Every secret that was handed out. */
    secrets: [] as string[],
  };
  const accessTokens = new Set<string>();

  const records = new Map<string, AdapterPayload>();
  const provider = new Provider(issuer, {
    adapter: kind => keepIn(records, kind),
    clients: [
      {
        client_id: clientId,
        // Of a native client, the port would not be compared.
        application_type: 'web',
        token_endpoint_auth_method: 'none',
        redirect_uris: [redirectUri],
        grant_types: ['authorization_code', 'refresh_token', 'urn:ietf:params:oauth:grant-type:device_code'],
        id_token_signed_response_alg: 'ES256',
      },
    ],
    jwks: { keys: [{ ...privateKey.export({ format: 'jwk' }), alg: 'ES256', use: 'sig' }] } as never,
    cookies: { keys: [randomUUID()] },
    routes,
    ttl: {
      AccessToken: () => Math.ceil(control.tokenLifetimeMs / 1_000),
      DeviceCode: 600,
      Grant: DAY,
      IdToken: DAY,
      Interaction: DAY,
      RefreshToken: DAY,
      Session: DAY,
    },
    scopes: ['openid', 'offline_access', 'profile', 'email'],
    claims: { openid: ['sub', ...Object.keys(claimsOf(user))], profile: ['name'], email: ['email'] },
    conformIdTokenClaims: false,
    findAccount: (_context, accountId) => ({
      accountId,
      claims: () => ({
        sub: accountId,
        name: accountId,
        email: `${accountId.toLowerCase()}@example.com`,
        ...claimsOf(accountId),
      }),
    }),
    issueRefreshToken: () => true,
    interactions: { url: (_context, { uid }) => `/interaction/${uid}` },
    features: {
      devInteractions: { enabled: false },
      deviceFlow: {
        enabled: true,
        userCodeConfirmSource(context, form) {
          context.body = `${form}<button form="op.deviceConfirmForm">Continue</button>`;
        },
        successSource(context) {
          context.body = 'You are signed in.';
        },
      },
      resourceIndicators: {
        enabled: true,
        defaultResource: () => api,
        useGrantedResource: () => true,
        getResourceServerInfo: () => ({
          scope: '',
          accessTokenFormat: 'jwt',
          jwt: { sign: { alg: 'ES256' } },
        }),
      },
    },
  });
  provider.on('grant.success', ({ body, oidc }) => {
    const { grant_type, code, code_verifier, device_code } = oidc.params as Record<string, string | undefined>;
    const { access_token, refresh_token, id_token } = body as Record<string, string | undefined>;
    const secrets = [code, code_verifier, device_code, access_token, refresh_token, id_token];
    control.grants.push(grant_type!);
    control.secrets.push(...secrets.filter(secret => secret !== undefined));
    accessTokens.add(access_token!);
  });
  const answer = provider.callback();

  return {
    control,
    /** Whether the API lets this request in. */
    isSignedIn(authorization = ''): boolean {
      const token = authorization.replace('Bearer ', '');
      return accessTokens.has(token) && jwtExpiry(token) > Date.now();
    },
    register(app: FastifyInstance) {
      // The provider reads the requests itself.
      app.removeAllContentTypeParsers();
      app.addContentTypeParser('*', (_request, _payload, done) => done(null));
      app.get('/interaction/:uid', (_request, reply) =>
        reply
          .type('text/html')
          .send(`<!doctype html><title>Sign in</title><form method="post"><button>Sign in as ${user}</button></form>`),
      );
      app.post('/interaction/:uid', async ({ raw }, reply) => {
        const { params } = await provider.interactionDetails(raw, reply.raw);
        const grant = new provider.Grant({ accountId: user, clientId: String(params.client_id) });
        grant.addOIDCScope(String(params.scope));
        reply.hijack();
        await provider.interactionFinished(raw, reply.raw, {
          login: { accountId: user },
          consent: { grantId: await grant.save() },
        });
      });
      app.all('/*', ({ raw }, reply) => {
        reply.hijack();
        return answer(raw, reply.raw);
      });
    },
  };
}

/** What the provider knows of logins and tokens ends with the test. */
function keepIn(records: Map<string, AdapterPayload>, kind: string): Adapter {
  const find = async (isMeant: (payload: AdapterPayload) => boolean) =>
    [...records].find(([key, payload]) => key.startsWith(`${kind}:`) && isMeant(payload))?.[1];
  return {
    upsert: async (id, payload) => void records.set(`${kind}:${id}`, payload),
    find: async id => records.get(`${kind}:${id}`),
    findByUid: uid => find(payload => payload.uid === uid),
    findByUserCode: userCode => find(payload => payload.userCode === userCode),
    consume: async id =>
      void Object.assign(records.get(`${kind}:${id}`)!, { consumed: Math.floor(Date.now() / 1_000) }),
    destroy: async id => void records.delete(`${kind}:${id}`),
    async revokeByGrantId(grantId) {
      for (const [key, payload] of records) if (payload.grantId === grantId) records.delete(key);
    },
  };
}
