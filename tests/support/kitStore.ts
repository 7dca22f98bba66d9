/*
 * Serves a catalogue with one kit, and the zip archive of its skill, from a local HTTP server. The
 * archive is built once in memory; the catalogue is put together anew for each request, so a
 * version set by `release` shows in the next answer.
 */
import { buffer } from 'node:stream/consumers';
import type { MarketplaceKit } from '@shared/kits/records';
import { ZipFile } from 'yazl';
import { startLoopbackServer } from './loopbackServer';

/** The maker's store of kits, with one kit that has one skill. */
export async function startKitStore() {
  let version = '1.0.0';
  const zip = new ZipFile();
  const skill = '---\nname: Tea\ndescription: Knows how to make tea.\n---\nBoil water first.';
  zip.addBuffer(Buffer.from(skill), 'bundle/skills/tea/SKILL.md');
  zip.addBuffer(Buffer.from('80 degrees'), 'bundle/skills/tea/green.txt');
  zip.end();
  // The archive doesn't depend on the version, so a newer release still delivers the same bytes.
  const bundle = await buffer(zip.outputStream);

  const server = await startLoopbackServer((request, response) => {
    if (request.url === '/bundle.zip') return void response.end(bundle);
    // `url` is declared further down, which works because requests arrive only after the server
    // has started.
    const kit: MarketplaceKit = {
      id: 'tea-house',
      name: { en: 'Tea house', zh: '茶馆' },
      description: { en: 'Everything about tea, from the leaf to the cup', zh: '从茶叶到茶杯的一切' },
      author: 'Kelvra',
      version,
      tryAsking: [{ en: 'How long does green tea draw?', zh: '绿茶要泡多久？' }],
      skills: { bundle: `${url}/bundle.zip`, list: [{ id: 'tea', name: { en: 'Make tea', zh: '泡茶' } }] },
    };
    // The catalogue is JSON within JSON: `value` is a string that the reader must parse a second
    // time.
    response.end(JSON.stringify({ code: 0, data: { value: JSON.stringify({ kits: [kit] }) } }));
  });
  const { url, stop } = server;
  return {
    url,
    /** The catalogue names a newer version from now on. */
    release(newer: string) {
      version = newer;
    },
    stop,
  };
}
