const ADDRESS = /[^\s<>"',;:@]+@[^\s<>"',;:@]*/g;

/** Masks all addresses in a text. */
export function redactEmailValueForLog(value: string): string {
  return value.replace(ADDRESS, address => {
    const [local = '', domain] = address.split('@');
    if (!domain) return '[redacted-email]';
    return `${local.slice(0, 2)}${local.length > 2 ? '***' : '*'}@${domain}`;
  });
}

/** Returns a copy for the log, without passwords and whole addresses. */
export function buildSafeEmailConnectivityConfigForLog(config: Record<string, string>): Record<string, string> {
  const mask = (key: string, value: string) => {
    if (/^(IMAP|SMTP)_PASS$/.test(key)) return '***';
    return /^(IMAP_USER|SMTP_USER|SMTP_FROM)$/.test(key) ? redactEmailValueForLog(value) : value;
  };
  return Object.fromEntries(Object.entries(config).map(([key, value]) => [key, value && mask(key, value)]));
}
