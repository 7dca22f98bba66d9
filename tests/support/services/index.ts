import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { SqliteStore } from '@main/storage';
import type { FastifyReply, FastifyRequest } from 'fastify';
import { startScriptedModel } from '../scriptedModel';
import { SUBJECTS } from './routes';
import { XAI_CLIENT } from './routes/xai';
import { startServer } from './server';
import type { Subject } from './subject';
import { startSystemBrowser } from './systemBrowser';

type Controls = { [Name in keyof typeof SUBJECTS]: ReturnType<(typeof SUBJECTS)[Name]>['control'] };

/** What a release fills in, and shorter waits. */
const SIGN_INS = {
  copilot: { minimumPollMs: 200, slowDownMs: 200 },
  minimax: { clientId: 'workbench', scope: 'models' },
  xai: { ...XAI_CLIENT, pollMs: 200, slowDownMs: 200, minimumPollMs: 200 },
};

/**
 * Stand-ins for all remote services, and for the browser of the user's system:
 *
 *     const services = await startServices();
 *     const workbench = await startWorkbench({ env: services.env });
 *
 * The program reaches them at their real addresses, but for the account service, which its environment names.
 */
export async function startServices() {
  const model = await startScriptedModel();
  const answerByModel = async ({ method, url, headers, body }: FastifyRequest, reply: FastifyReply) => {
    const { 'content-length': _length, connection: _connection, ...rest } = headers;
    const answer = await fetch(`${model.url}${url}`, {
      method,
      headers: Object.entries(rest).map(([name, value]): [string, string] => [name, String(value)]),
      body: JSON.stringify(body),
    });
    return reply.send(answer);
  };
  const subjects = Object.entries(SUBJECTS).map(
    ([name, create]) => [name, create({ answerByModel }) as Subject] as const,
  );
  const server = await startServer(subjects.map(([, subject]) => subject));

  const folder = mkdtempSync(path.join(tmpdir(), 'services-'));
  const certificateFile = path.join(folder, 'certificate.pem');
  writeFileSync(certificateFile, server.certificate);
  const programs = path.join(folder, 'programs');
  mkdirSync(programs);
  const browser = await startSystemBrowser({ folder: programs, proxy: server.url, certificate: server.certificate });

  return {
    ...(Object.fromEntries(subjects.map(([name, { control }]) => [name, control])) as Controls),
    /** For `startWorkbench`. */
    env: {
      VUDIZIZAD_SERVER_API_URL: server.url,
      VORLO_CODE_USER_DATA_DIR: await createUserData(path.join(folder, 'data')),
      https_proxy: server.url,
      no_proxy: '127.0.0.1,localhost',
      NODE_EXTRA_CA_CERTS: certificateFile,
      CRUBELAI_SIGN_IN: JSON.stringify(SIGN_INS),
      PATH: `${programs}${path.delimiter}${process.env.PATH}`,
    },
    /** Answers at the addresses of all models. */
    model,
    requests: server.requests,
    answer: server.answer,
    browser,
    nextOpenedAddress: browser.nextOpenedAddress,
    /** Fails if the program has asked for an address that no service has. */
    async stop() {
      await browser.stop();
      server.stop();
      await model.stop();
      rmSync(folder, { recursive: true, force: true });
      if (server.unknown.size) throw new Error(`No service has these addresses: ${[...server.unknown].join(', ')}`);
    },
  };
}

export type Services = Awaited<ReturnType<typeof startServices>>;

/** The program uses the proxy of its environment only if the user wants so. */
async function createUserData(folder: string): Promise<string> {
  mkdirSync(folder);
  const store = await SqliteStore.create(folder);
  store.set('app_config', { useSystemProxy: true });
  store.close();
  return folder;
}
