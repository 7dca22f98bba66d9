/*
 * Decides when two records describe the same artifact. Each record yields a list of text keys, and
 * one key in common is enough. Sameness does not chain: a first record may share an address with a
 * second, and the second a path with a third, while the first and third share nothing.
 */
import type { Artifact } from './artifact';
import { ArtifactTypeValue } from './fileKinds';
import { normalizeLocalServiceUrlForDedup, trimLocalServiceUrl } from './localServiceUrl';
import { normalizeFilePathForDedup } from './paths';

/**
 * URL reports an empty port when an address uses the default of its protocol, so the number is
 * restored from here.
 */
const DEFAULT_PORTS: Record<string, string> = { 'http:': '80', 'https:': '443' };

/** All host names and protocols of one local port mean the same service. */
export function getLocalServicePortIdentityKey(url = ''): string {
  const address = trimLocalServiceUrl(url);
  if (!address) return '';
  const { port, protocol } = URL.canParse(address) ? new URL(address) : { port: '', protocol: '' };
  const usedPort = port || DEFAULT_PORTS[protocol];
  return usedPort ? `local-service-port:${usedPort}` : `local-service:${normalizeLocalServiceUrlForDedup(address)}`;
}

/** Two records with a common key are the same artifact. */
export function getArtifactIdentityKeys({
  type,
  filePath,
  remoteUrl,
  content,
  url,
  fileName,
  title,
}: Artifact): string[] {
  const isMedium = type === ArtifactTypeValue.Image || type === ArtifactTypeValue.Video;
  // An image's or video's content is treated as its address and gets the same prefix as remoteUrl.
  // This matches a picture known only by address with its saved copy. Parts that do not apply are
  // filtered out below.
  const keys = [
    filePath && `file:${type}:${normalizeFilePathForDedup(filePath)}`,
    remoteUrl?.trim() && `url:${type}:${remoteUrl.trim()}`,
    isMedium && content.trim() && `url:${type}:${content.trim()}`,
    type === ArtifactTypeValue.LocalService && getLocalServicePortIdentityKey(url?.trim() || content.trim()),
    type === ArtifactTypeValue.Video && nameKey(type, fileName?.trim() || title.trim()),
  ];
  return keys.filter(key => typeof key === 'string' && key !== '') as string[];
}

export function isSameArtifact(one: Artifact, other: Artifact): boolean {
  const keys = new Set(getArtifactIdentityKeys(one));
  return getArtifactIdentityKeys(other).some(key => keys.has(key));
}

const nameKey = (type: string, name: string) => name && `name:${type}:${name.toLowerCase()}`;
