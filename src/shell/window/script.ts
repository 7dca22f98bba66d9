import type { PageSettings } from '../wire';

/**
 * Makes the built script run in the top frame of one origin only, with its settings in a closure: they hold the token
 * of the bridge, which no other script may read.
 */
export function wrapBridgeScript(script: string, origin: string, settings: PageSettings): string {
  return `if (window === top && location.origin === ${JSON.stringify(origin)}) (shellPage => {
${script}
})(${JSON.stringify(settings)});`;
}
