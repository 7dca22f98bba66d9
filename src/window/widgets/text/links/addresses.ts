import { safeDecode } from '@shared/url';
import { stripFileQuery } from '@window/services/artifacts/paths';
import { pathToLocalFileSrc } from '@window/services/localFileSrc';

const SCHEME = /^([a-z][a-z\d+.-]*):/i;
const LOCAL_SCHEME = /^(?:file|localfile):\/\//i;
const DRIVE_PATH = /^[a-z]:[\\/]/i;

const SAFE_URL_PROTOCOLS = new Set(['http', 'https', 'mailto', 'tel', 'file', 'localfile', 'blob']);
const DOMAIN_ENDINGS = new Set(['com', 'net', 'org', 'io', 'cn', 'co', 'ai', 'app', 'dev', 'gov', 'edu']);

/** Returns the address if its scheme is safe to open. */
export function safeUrlTransform(address: string): string {
  const url = address.trim();
  if (DRIVE_PATH.test(url) || /^data:image\//i.test(url)) return url;
  const scheme = SCHEME.exec(url)?.[1];
  return !scheme || SAFE_URL_PROTOCOLS.has(scheme.toLowerCase()) ? url : '';
}

/** Points into the text itself. */
export const isInternalHref = (address: string) => address.startsWith('#');
export const isExternalHref = (address: string) => /^(?:https?|mailto|tel):/i.test(address);
export const isRemoteOrInlineImageSrc = (source: string) => /^(?:https?:|data:|blob:|\/\/)/i.test(source);

export function isLikelyLocalFilePath(address: string): boolean {
  if (!address) return false;
  if (LOCAL_SCHEME.test(address) || DRIVE_PATH.test(address) || /^\.{0,2}\//.test(address)) return true;
  if (SCHEME.test(address)) return false;
  const path = stripHashAndQuery(address);
  if (/[\\/]/.test(path)) return true;
  const ending = /\.([a-z\d]{1,6})$/i.exec(path)?.[1];
  return !!ending && !DOMAIN_ENDINGS.has(ending.toLowerCase());
}

const NAMES_OF_FILES = /^(?:makefile|dockerfile|license|readme|changelog|procfile|gemfile|rakefile|jenkinsfile)$/i;

/** Guesses from the text: a directory ends in a separator or has no extension. */
export function looksLikeDirectory(path: string): boolean {
  const name = path.split(/[\\/]/).at(-1)!;
  return name === '' || !(name.includes('.') || NAMES_OF_FILES.test(name));
}

/** A "#" in the name of a folder stays. */
export const stripHashAndQuery = (address: string) => stripFileQuery(address).replace(/[?#][^\\/]*$/, '');
export const stripFileProtocol = (address: string) => address.replace(LOCAL_SCHEME, '');

/** The path behind a local address, as the disk names it. */
export function pathOfAddress(address: string): string {
  const path = stripFileProtocol(stripHashAndQuery(address));
  return safeDecode(path).replace(/^\/(?=[a-z]:)/i, '');
}

/** Escapes a path so that parsing the address returns the same path. */
export const toFileHref = (path: string) => pathToLocalFileSrc(path).replace(/^localfile/, 'file');
