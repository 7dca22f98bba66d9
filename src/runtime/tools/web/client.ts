/**
 * Loaded when the first page is fetched. The names are exported one by one, because the bundled CommonJS package can't
 * be imported as a whole.
 */
export { EnvHttpProxyAgent, fetch } from 'undici';
