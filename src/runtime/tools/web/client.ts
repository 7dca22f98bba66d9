/** Loaded with the first page. A bundled CommonJS package has its names only for those who import it by name. */
export { EnvHttpProxyAgent, fetch } from 'undici';
