/*
 * Serves a catalogue, a paged registry and a skill archive from one loopback server, told apart by
 * path alone. The version is shared by the handler and `release`, so after a release both the
 * catalogue entry and the next archive carry the new number.
 */
import { buffer } from 'node:stream/consumers';
import { ZipFile } from 'yazl';
import { startLoopbackServer } from './loopbackServer';

/** The maker's store of skills with one skill, and the public registry with as many as are asked for. */
export async function startSkillStores() {
  let version = '1.0.0';
  const server = await startLoopbackServer(async (request, response) => {
    // `request.url` holds only path and query, so it needs a base. `url` is assigned further down,
    // which works because requests come only after the server's address is known.
    const { pathname, searchParams } = new URL(request.url!, url);
    if (pathname.endsWith('.zip')) return void response.end(await zipSkill(version));
    if (pathname === '/api/v1/skills') {
      // Without a cursor the answer is weather and birds with the cursor `next`; with one it is
      // rivers and a null cursor, which ends the paging.
      const isFirst = !searchParams.get('cursor');
      const items = isFirst ? [registrySkill('weather'), registrySkill('birds')] : [registrySkill('rivers')];
      return void response.end(JSON.stringify({ items, nextCursor: isFirst ? 'next' : null }));
    }
    if (pathname === '/api/v1/search') {
      return void response.end(JSON.stringify({ results: [registrySkill(searchParams.get('q')!)] }));
    }
    const entry = {
      id: 'tea',
      name: 'Tea',
      description: { en: 'Knows how to make tea', zh: '知道怎样泡茶' },
      tags: ['home'],
      url: `${url}/tea.zip`,
      version,
    };
    // Two entries are malformed on purpose of the data: one has no id, one is null, and a reader
    // meets them beside a good one.
    const catalogue = {
      marketplace: [entry, { name: 'no id' }, null],
      marketTags: [{ id: 'home', en: 'At home', zh: '居家' }],
      localSkill: [
        { id: 'skill-creator', name: 'skill-creator', description: { en: 'Writes skills', zh: '编写技能' } },
      ],
    };
    // The catalogue is encoded twice: `value` is itself a JSON string and needs a second parse.
    response.end(JSON.stringify({ data: { value: JSON.stringify(catalogue) } }));
  });
  const { url, stop } = server;
  return {
    url,
    /** The catalogue has a newer version from now on. */
    release(newer: string) {
      version = newer;
    },
    stop,
  };
}

const registrySkill = (slug: string) => ({ slug, displayName: slug, summary: `All about ${slug}`, ownerHandle: 'ann' });

function zipSkill(version: string): Promise<Buffer> {
  const zip = new ZipFile();
  zip.addBuffer(
    Buffer.from(`---\nname: Tea\ndescription: Makes tea.\nversion: ${version}\n---\nBoil water.`),
    'tea/SKILL.md',
  );
  // Without `end` the output stream would never finish, and `buffer` would wait forever.
  zip.end();
  return buffer(zip.outputStream);
}
