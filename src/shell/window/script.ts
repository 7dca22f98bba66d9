import type { PageSettings } from '../wire';

/**
 * Makes the script run only in the top frame of one origin. The settings are in a closure, because no other script may
 * read the bridge's token.
 */
export function wrapBridgeScript(script: string, origin: string, settings: PageSettings): string {
  return `if (window === top && location.origin === ${JSON.stringify(origin)}) (shellPage => {
${script}
})(${JSON.stringify(settings)});`;
}
