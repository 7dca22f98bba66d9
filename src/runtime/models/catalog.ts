import {
  OPENCLAW_TRANSPORT_APIS,
  type OpenClawConfig,
  type OpenClawModelEntry,
  type OpenClawProviderConfig,
  type OpenClawTransportApi,
} from '@shared/runtime';

/** A model from the configuration with everything needed to call it. */
export interface Model {
  /** `provider/id`. The id can contain slashes. */
  ref: string;
  provider: string;
  id: string;
  api: OpenClawTransportApi;
  endpoint: OpenClawProviderConfig;
  entry: OpenClawModelEntry;
  contextWindow: number;
  seesImages: boolean;
  /** Overrides fields of the request. */
  params: Record<string, unknown>;
  /** Whether to mark which parts of a request the provider should cache. */
  cacheMarks: boolean;
}

const DEFAULT_CONTEXT_WINDOW = 128_000;

const isTransport = (api: string | undefined): api is OpenClawTransportApi =>
  OPENCLAW_TRANSPORT_APIS.includes(api as OpenClawTransportApi);

/** Accepts a full reference, or a bare id that only one provider has. */
export function findModel(config: OpenClawConfig, text: string): Model {
  const wanted = text.trim();
  const all = Object.entries(config.models?.providers ?? {}).flatMap(([provider, endpoint]) =>
    (endpoint.models ?? []).map(entry => ({ provider, endpoint, entry })),
  );
  const exact = all.filter(({ provider, entry }) => `${provider}/${entry.id}` === wanted);
  const [found, ...others] = exact.length ? exact : all.filter(({ entry }) => entry.id === wanted);
  if (!found || others.length) throw new Error(`model not found: ${wanted}`);

  const { provider, endpoint, entry } = found;
  const ref = `${provider}/${entry.id}`;
  const api = isTransport(entry.api) ? entry.api : endpoint.api;
  if (!isTransport(api)) throw new Error(`model not available: ${ref} needs the API ${api}`);
  const { cacheControl, ...params } = config.agents?.defaults?.models?.[ref]?.params ?? {};
  return {
    ref,
    provider,
    id: entry.id,
    api,
    endpoint,
    entry,
    contextWindow: entry.contextWindow || DEFAULT_CONTEXT_WINDOW,
    seesImages: entry.input?.includes('image') ?? false,
    params,
    cacheMarks: cacheControl === true,
  };
}
