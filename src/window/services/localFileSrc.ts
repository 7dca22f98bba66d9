import { safeDecode } from '@shared/url';

const DRIVE = /^[a-z]:/i;

/**
 * The address under which the page shows a file of the disk. Takes a path, or a file address as markdown has it, with
 * its characters encoded or not.
 */
export function toLocalFileSrc(source: string): string {
  const [address = ''] = source.trim().split(/[?#]/);
  return pathToLocalFileSrc(safeDecode(address.replace(/^(?:file|localfile):\/\//i, '')));
}

/** Takes a plain path, in which "#", "?" and "%" are ordinary characters. */
export function pathToLocalFileSrc(diskPath: string): string {
  const path = diskPath.replaceAll('\\', '/').replace(/^\/(?=[a-z]:)/i, '');
  const encoded = path.split('/').map(encodeURIComponent).join('/');
  if (DRIVE.test(path)) return `localfile:///${encoded.replace('%3A', ':')}`;
  return `localfile://${encoded.startsWith('/') ? '' : '/'}${encoded}`;
}

/** The path that such an address was made from. */
export function pathOfLocalFileSrc(address: string): string {
  const [encoded = ''] = address.replace(/^localfile:\/\//, '').split('?');
  return safeDecode(encoded).replace(/^\/(?=[a-z]:)/i, '');
}
