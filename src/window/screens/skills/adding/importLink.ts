import type { TextKey } from '@window/texts';

export const importSourceTypes = ['github', 'clawhub'] as const;
export type ImportTab = (typeof importSourceTypes)[number];

const GITHUB_DOMAINS = ['github.com', 'github.io'];

const isWithin = (host: string, domain: string) => host === domain || host.endsWith(`.${domain}`);

const hostOf = (text: string) => (URL.canParse(text) ? new URL(text).hostname.toLowerCase() : undefined);

/** Returns why a link does not belong on a tab. GitHub's also takes short forms and names of packages. */
export function findLinkMismatch(link: string, tab: ImportTab, clawHubUrl: string): TextKey | undefined {
  const host = hostOf(link);
  if (tab === 'clawhub') {
    const registry = hostOf(clawHubUrl);
    return host && host.replace(/^www\./, '') === registry?.replace(/^www\./, '')
      ? undefined
      : 'importSourceMismatchClawhub';
  }
  return host === undefined || GITHUB_DOMAINS.some(domain => isWithin(host, domain))
    ? undefined
    : 'importSourceMismatchGithub';
}
