import { randomBytes } from 'node:crypto';

const SESSION_COOKIE = 'vudizizad_web_session';

const drawSecret = () => randomBytes(32).toString('base64url');

/** Knows the browsers that may use the console. Each link admits one of them, until the server stops. */
export class Pairing {
  private readonly expiries = new Map<string, number>();
  private readonly sessions = new Set<string>();

  constructor(private readonly tokenTtlMs: number) {}

  createToken(): string {
    const now = Date.now();
    for (const [token, expiresAt] of this.expiries) if (expiresAt < now) this.expiries.delete(token);
    const token = drawSecret();
    this.expiries.set(token, now + this.tokenTtlMs);
    return token;
  }

  /** Returns the cookie of a new session, or undefined if the token is wrong, used or too old. */
  redeem(token: string): string | undefined {
    const expiresAt = this.expiries.get(token);
    this.expiries.delete(token);
    if (expiresAt === undefined || expiresAt < Date.now()) return undefined;
    const session = drawSecret();
    this.sessions.add(session);
    return `${SESSION_COOKIE}=${session}; HttpOnly; SameSite=Strict; Path=/`;
  }

  isPaired(cookies: string | undefined): boolean {
    return this.sessions.has(parseCookies(cookies).get(SESSION_COOKIE) ?? '');
  }

  clear(): void {
    this.expiries.clear();
    this.sessions.clear();
  }
}

function parseCookies(header = ''): Map<string, string> {
  const pairs = header.split(';').map(piece => /^([^=]+)=(.*)$/s.exec(piece));
  return new Map(pairs.flatMap(pair => (pair ? [[pair[1]!.trim(), decode(pair[2]!.trim())]] : [])));
}

function decode(value: string): string {
  try {
    return decodeURIComponent(value);
  } catch {
    return '';
  }
}
