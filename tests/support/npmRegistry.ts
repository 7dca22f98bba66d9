/*
 * Serves npm packages from memory over HTTP on the local machine, so that an install needs no
 * outside registry. What `publish` packs goes into a map by package name, and the request handler
 * reads that map for both kinds of question: the description of a package, and the tarball that
 * the description points to. Each path is noted in `asked` before it is answered, so failed
 * lookups show there too.
 */
import { createHash } from 'node:crypto';
import { once } from 'node:events';
import fs from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import os from 'node:os';
import path from 'node:path';
import { create } from 'tar';

type Files = Record<string, string>;

interface Published {
  manifest: Record<string, unknown>;
  tarball: Buffer;
}

/** A registry for npm with packages of the test's own. Packages are only found after `publish`. */
export async function startNpmRegistry() {
  const packages = new Map<string, Published[]>();
  /** The paths that npm has asked for. */
  const asked: string[] = [];
  const server = createServer((request, response) => {
    const wanted = decodeURIComponent(request.url!.slice(1));
    asked.push(wanted);
    const [name = '', version] = wanted.split('/-/');
    const versions = packages.get(name);
    if (!versions)
      return void response.writeHead(404, { 'content-type': 'application/json' }).end('{"error":"Not found"}');
    if (version)
      return void response.end(versions.find(({ manifest }) => `${manifest.version}.tgz` === version)!.tarball);
    // Reads `url`, which is set only after listening has begun. That works because this runs
    // inside a request. The hash is taken from the very bytes that are served, as npm compares the
    // two.
    const ofVersion = ({ manifest, tarball }: Published) => [
      manifest.version,
      {
        ...manifest,
        dist: {
          tarball: `${url}/${name}/-/${manifest.version}.tgz`,
          integrity: `sha512-${createHash('sha512').update(tarball).digest('base64')}`,
        },
      },
    ];
    response.setHeader('content-type', 'application/json');
    response.end(
      JSON.stringify({
        name,
        'dist-tags': { latest: versions.at(-1)!.manifest.version },
        versions: Object.fromEntries(versions.map(ofVersion)),
      }),
    );
  });
  // Port 0 lets the system choose, so the address is known only after this event.
  await once(server.listen(0, '127.0.0.1'), 'listening');
  const url = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;

  return {
    url,
    /** The text of an `.npmrc` that leads here. */
    settings: `registry=${url}\nfetch-retries=0\nupdate-notifier=false\n`,
    asked,
    /** The newest version is the one that was published last. */
    async publish(manifest: { name: string; version: string; [field: string]: unknown }, files: Files): Promise<void> {
      const directory = fs.mkdtempSync(path.join(os.tmpdir(), 'package-'));
      for (const [name, text] of Object.entries({ 'package.json': JSON.stringify(manifest), ...files })) {
        const file = path.join(directory, 'package', name);
        fs.mkdirSync(path.dirname(file), { recursive: true });
        fs.writeFileSync(file, text);
      }
      const archive = path.join(directory, 'package.tgz');
      await create({ gzip: true, file: archive, cwd: directory }, ['package']);
      const versions = packages.get(manifest.name) ?? [];
      // The archive is read into memory here, before its folder is removed.
      packages.set(manifest.name, [...versions, { manifest, tarball: fs.readFileSync(archive) }]);
      fs.rmSync(directory, { recursive: true });
    },
    stop() {
      server.close();
      // Connections that npm keeps alive would otherwise hold the server open.
      server.closeAllConnections();
    },
  };
}
