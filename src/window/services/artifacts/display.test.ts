/*
 * Checks which record survives when several describe the same artifact, and how a dropped record's
 * id leads to the survivor. Small builders make records that differ only in the fields under test,
 * and the results are compared as ids in display order. The last test covers a separate step:
 * carrying a looked-up project directory over to a newly found record of the same service.
 */
import { expect, test } from 'vitest';
import type { Artifact } from './artifact';
import { dedupeArtifactsForDisplay, dedupeArtifactsWithinMessages, resolveArtifactIdForDisplay } from './display';
import { preserveResolvedLocalServiceProjectMetadata } from './localServiceProject';

/**
 * All records share one message and a creation time of 0 unless a case says otherwise. Equal times
 * favour the later record, so a case that expects "a" needs a stronger reason than order.
 */
function artifact(id: string, fields: Partial<Artifact>): Artifact {
  return { id, messageId: 'm', sessionId: 's', type: 'markdown', title: id, content: '', createdAt: 0, ...fields };
}

const file = (id: string, filePath: string, fields: Partial<Artifact> = {}) => artifact(id, { filePath, ...fields });
const image = (id: string, fields: Partial<Artifact>) => artifact(id, { type: 'image', ...fields });
const service = (id: string, url: string, projectDirectory?: string, fields: Partial<Artifact> = {}) =>
  artifact(id, { type: 'local-service', url, localService: { url, origin: '', projectDirectory }, ...fields });

const shown = (artifacts: Artifact[], defaultProjectDirectory?: string) =>
  dedupeArtifactsForDisplay(artifacts, { defaultProjectDirectory })
    .map(({ id }) => id)
    .join(' ');

// Ties explain several rows: under "default ports" both addresses use port 80, nothing else
// differs, and the later "b" wins. In the last row "b" loses to the newer "a" but leaves its file
// key at that position. "c" matches only this key, is compared with "a" and loses too.
test.each<[string, Artifact[], string]>([
  ['one file, the record with content', [file('a', '/w/a.md'), file('b', '/w/a.md', { content: 'x' })], 'b'],
  ['one file, the newer', [file('a', '/w/a.md', { createdAt: 2 }), file('b', '/w/a.md', { createdAt: 1 })], 'a'],
  ['a plain path before an address', [file('a', 'file:///w/a.md'), file('b', '/w/a.md')], 'b'],
  ['an address after a plain path', [file('a', '/w/a.md'), file('b', 'file:///w/a.md')], 'a'],
  ['a saved picture', [image('a', { content: 'u' }), image('b', { filePath: '/w/b.png', remoteUrl: 'u' })], 'b'],
  ['two kinds', [file('a', '/w/a.md'), file('b', '/w/a.md', { type: 'text' })], 'a b'],
  ['one port', [service('a', 'http://localhost:3000'), service('b', 'http://127.0.0.1:3000/x')], 'b'],
  ['two ports', [service('a', 'http://localhost:3000'), service('b', 'http://localhost:3001')], 'a b'],
  ['default ports', [service('a', 'http://localhost'), service('b', 'https://localhost:80')], 'b'],
  ['nothing to tell it by', [artifact('a', {}), artifact('b', {})], 'a b'],
  [
    'a record that shares a key with a dropped one only',
    [
      image('a', { filePath: '/w/a.png', createdAt: 9, remoteUrl: 'u' }),
      image('b', { filePath: '/w/b.png', remoteUrl: 'u' }),
      image('c', { filePath: '/w/b.png' }),
    ],
    'a',
  ],
])('shows %s', (_name, artifacts, ids) => {
  expect(shown(artifacts)).toBe(ids);
});

test('a service that names a project of its own is shown in either order', () => {
  // Both addresses use port 1, so they are one service. With "/w" as default, "/w/" normalizes to
  // the same directory and scores 0 against 1 for "/w/app". Without a default both score 1, and
  // the later record wins.
  const [own, session] = [service('own', 'http://a:1', '/w/app'), service('session', 'http://b:1', '/w/')];
  expect([shown([own, session], '/w'), shown([session, own], '/w')]).toEqual(['own', 'own']);
  expect(shown([own, session])).toBe('session');
});

test('a dropped record is found by the one shown for it, and each message keeps its own', () => {
  const artifacts = [file('a', '/w/a.md'), file('b', '/w/a.md', { content: 'x', messageId: 'n' })];
  // An id that is not in the list comes back unchanged. Within messages both records stay, because
  // the message id is part of each key.
  expect(['a', 'b', '?'].map(id => resolveArtifactIdForDisplay(artifacts, id))).toEqual(['b', 'b', '?']);
  expect(dedupeArtifactsWithinMessages(artifacts)).toHaveLength(2);
});

test('a project that was looked up stays until the conversation says something new', () => {
  const heard = { directory: '/w/a', source: 'text_cd_command', confidence: 80 } as const;
  const lookedUp = { directory: '/w/app', source: 'process_cwd', confidence: 95 } as const;
  const at = (directory: string, ...projectCandidates: object[]) =>
    artifact('a', {
      type: 'local-service',
      localService: { url: 'u', origin: 'o', projectDirectory: directory, projectCandidates } as never,
    });
  const resolved = at('/w/app', lookedUp, heard);
  const project = (next: Artifact) =>
    preserveResolvedLocalServiceProjectMetadata(resolved, next).localService?.projectDirectory;
  // The new record repeats the same heard hint, so the hint summaries match and the looked-up
  // directory is kept. In the next line a second hint for "/w/b" changes the summary, and the new
  // record is used as it is.
  expect(project(at('/w/a', heard))).toBe('/w/app');
  expect(project(at('/w/b', heard, { ...heard, directory: '/w/b' }))).toBe('/w/b');
});
