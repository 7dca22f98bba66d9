/** Replacing shorter values would damage ordinary words. */
const MIN_SECRET_CHARS = 8;

/** Removes a secret from a text that others wrote. Some services repeat the key that they refuse. */
export const hideSecret = (text: string, secret = ''): string =>
  secret.length < MIN_SECRET_CHARS ? text : text.replaceAll(secret, '***');
