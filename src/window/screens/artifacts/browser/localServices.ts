/*
 * Turns artifacts and discovered services into a short list of local web services with one entry
 * for each port. Both ways into the list, from a session and from a merge, go through hold, which
 * keeps the first record of a port until shouldPreferLocalService finds a better one. A Map keyed
 * by port carries the order, since replacing a value leaves its key where it was first put.
 */
import { type Artifact, ArtifactTypeValue, type ProjectDirectoryCandidate } from '@window/services/artifacts';

/** How many services the browser offers. */
export const LocalServiceDisplay = { Limit: 8 } as const;

/**
 * The host name of a parsed URL keeps the brackets of an IPv6 address, so they are part of the
 * pattern.
 */
const LOCAL_HOST = /^(?:localhost|0\.0\.0\.0|\[::1\]|127(?:\.\d{1,3}){3})$/i;

export interface LocalWebService {
  id: string;
  title: string;
  url: string;
  host: string;
  port: number;
  /** False for services that are only known from the conversation. */
  online: boolean;
  projectDirectory?: string;
  projectCandidates?: ProjectDirectoryCandidate[];
}

export function parseLocalServiceUrl(
  text: string | undefined,
  { title, projectDirectory, projectCandidates }: Partial<LocalWebService> = {},
): LocalWebService | undefined {
  const url = text?.trim() ?? '';
  if (!URL.canParse(url)) return undefined;
  const { hostname: host, port: portText } = new URL(url);
  const port = Number(portText);
  if (!LOCAL_HOST.test(host) || !port) return undefined;
  const id = `localhost:${port}`;
  const directory = projectDirectory?.trim();
  return {
    id,
    title: title || id,
    url,
    host,
    port,
    online: false,
    ...(directory && { projectDirectory: directory }),
    ...(projectCandidates?.length && { projectCandidates }),
  };
}

/**
 * The url given in localService is overridden with undefined; the address is read from the
 * artifact's url, or from its content when that is empty.
 */
const parseLocalServiceArtifact = ({ type, url, content, title, localService }: Artifact) =>
  type === ArtifactTypeValue.LocalService
    ? parseLocalServiceUrl(url || content, { title, ...localService, url: undefined })
    : undefined;

/** Whether a record says more about the service of a port than the one that is known. */
export function shouldPreferLocalService(candidate: LocalWebService, current: LocalWebService): boolean {
  const directories = [candidate, current].map(({ projectDirectory }) => !!projectDirectory?.trim());
  // A project directory counts more than any number of candidates, and candidates count more than
  // being online. On a full tie the answer is false, so the known record stays.
  if (directories[0] !== directories[1]) return directories[0]!;
  const counts = [candidate, current].map(({ projectCandidates }) => projectCandidates?.length ?? 0);
  if (counts[0] !== counts[1]) return counts[0]! > counts[1]!;
  return candidate.online && !current.online;
}

/** One service for each port, in the order in which they were found. */
export function getSessionLocalServices(artifacts: readonly Artifact[] = []): LocalWebService[] {
  const services = new Map<number, LocalWebService>();
  for (const artifact of artifacts) hold(services, parseLocalServiceArtifact(artifact));
  return [...services.values()];
}

/** Completes the services of a session with those that were found running on this machine. */
export function mergeLocalServices(
  ofSession: readonly LocalWebService[],
  discovered: readonly LocalWebService[],
): LocalWebService[] {
  // If two discovered services share a port, the later one is used for completing the session's
  // record.
  const byPort = new Map(discovered.map(service => [service.port, service]));
  const services = new Map<number, LocalWebService>();
  for (const service of ofSession) {
    const running = byPort.get(service.port);
    const merged = running && {
      ...service,
      title: running.title || service.title,
      url: service.url || running.url,
      host: running.host || service.host,
      online: true,
    };
    hold(services, merged ?? service);
  }
  // Ports the session does not know are appended. For a known port the discovered record takes
  // over only if it says more, for example when it alone has a project directory.
  for (const service of discovered) hold(services, service);
  // Session services come first in the map, so the limit cuts off discovered ones before them.
  return [...services.values()].slice(0, LocalServiceDisplay.Limit);
}

function hold(services: Map<number, LocalWebService>, service: LocalWebService | undefined): void {
  const known = service && services.get(service.port);
  if (service && (!known || shouldPreferLocalService(service, known))) services.set(service.port, service);
}
