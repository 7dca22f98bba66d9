/*
 * Turns a session's messages into artifacts for local web services, each with a ranked list of the
 * project directories it may belong to. The messages are cut into turns, and a turn without a sign
 * of a service is dropped by a cheap check. For the rest, one pass gathers services and directory
 * hints, both numbered by the message's place in the turn. Each service then draws on the hints up
 * to its own place, and services with the same port identity become one. Nothing is carried from
 * one turn to the next.
 */
import { CoworkMessageType } from '@shared/cowork/enums';
import type { CoworkMessage } from '@shared/cowork/records';
import { ShareDeploymentCandidateSource } from '@shared/sharing/candidateSources';
import {
  isContextCompactionMessage,
  isForkCompactionSummaryMessage,
  isLegacyInternalCompactionSystemMessage,
} from '@window/services/cowork/turns/messageKinds';
import type { Artifact, ProjectDirectoryCandidate } from '../../artifact';
import { getLocalServicePortIdentityKey } from '../../identity';
import { collectProjectDirectoryCandidatesFromText } from './projectDirectories';
import { parseLocalServiceUrlsFromText } from './serviceUrls';
import {
  extractPwdResultCandidate,
  getBrowserLocalServiceArtifacts,
  getShellDirectoryEvidence,
  isBrowserTool,
  isShellTool,
  mergeCandidates,
  type ShellToolContext,
} from './toolEvidence';

/** A hint at a project's directory, at its place in the turn. */
interface DirectoryEvidence extends Partial<Omit<ShellToolContext, 'commands'>> {
  kind: 'text' | 'tool';
  /**
   * Index of the message in its turn. Services are numbered by the same loop, so the two can be
   * compared.
   */
  order: number;
  candidates: ProjectDirectoryCandidate[];
}

interface ServiceEvidence {
  kind: 'assistant' | 'browser';
  order: number;
  artifact: Artifact;
}

interface Options {
  /** Of the session. */
  workingDirectory?: string;
}

/** The web services that the agent has started or looked at, turn by turn. */
export function parseLocalServiceArtifactsFromMessages(
  messages: readonly CoworkMessage[],
  sessionId: string,
  options: Options = {},
): Artifact[] {
  // Starts with an empty turn, so that messages before the first boundary have a place. The
  // boundary message itself goes into no turn, and its text is not searched.
  const turns: CoworkMessage[][] = [[]];
  for (const message of messages) {
    if (isConversationBoundary(message)) turns.push([]);
    else turns.at(-1)!.push(message);
  }
  return turns.flatMap(turn => parseLocalServiceArtifactsFromTurn(turn, sessionId, options));
}

export const isConversationBoundary = (message: CoworkMessage): boolean =>
  message.type === CoworkMessageType.User ||
  isContextCompactionMessage(message) ||
  isForkCompactionSummaryMessage(message) ||
  isLegacyInternalCompactionSystemMessage(message);

export function parseLocalServiceArtifactsFromTurn(
  messages: readonly CoworkMessage[],
  sessionId: string,
  options: Options = {},
): Artifact[] {
  if (!messages.some(mayNameService)) return [];
  const { services, directories } = collectEvidence(messages, sessionId, options);
  const found = new Map<string, { artifact: Artifact; candidates: ProjectDirectoryCandidate[] }>();
  for (const service of services) {
    const key = getLocalServicePortIdentityKey(service.artifact.url);
    if (!key) continue;
    const candidates = getCandidatesForServiceEvidence(service, directories);
    // A replaced entry keeps its place in the map, so services come out in the order of their
    // first mention.
    const known = found.get(key);
    if (!known) found.set(key, { artifact: service.artifact, candidates });
    // What the agent tells the user says more about the service than the address it has tried.
    else if (service.kind === 'browser') known.candidates = mergeCandidates(candidates, known.candidates);
    else found.set(key, { artifact: service.artifact, candidates: mergeCandidates(known.candidates, candidates) });
  }
  // The first candidate becomes the project directory, so the order of merging decides here, not
  // the highest confidence. Candidates that the artifact brought along were merged before, so
  // replacing its localService loses none.
  return [...found.values()].map(({ artifact, candidates: projectCandidates }) => ({
    ...artifact,
    localService: {
      url: artifact.url || artifact.content,
      origin: artifact.localService?.origin ?? '',
      ...(projectCandidates[0] && { projectDirectory: projectCandidates[0].directory, projectCandidates }),
    },
  }));
}

/**
 * A loose test on plain text: a version such as 127.0 passes too and merely costs the full search.
 * A host missing here would let a whole turn be skipped.
 */
const THIS_MACHINE = ['localhost', '127.', '0.0.0.0', '[::1]'];

/** Most turns name none, and this runs over all of them. */
const mayNameService = ({ type, content, metadata }: CoworkMessage): boolean =>
  type === CoworkMessageType.ToolUse
    ? isBrowserTool(metadata?.toolName)
    : type === CoworkMessageType.Assistant && THIS_MACHINE.some(host => content.toLowerCase().includes(host));

function collectEvidence(messages: readonly CoworkMessage[], sessionId: string, { workingDirectory }: Options) {
  const services: ServiceEvidence[] = [];
  const directories: DirectoryEvidence[] = [];
  // Lets a result find its shell call by id, however many messages lie between them.
  const contextById = new Map<string, ShellToolContext>();
  /** Of the shell call right before the message. */
  let adjacent: ShellToolContext | undefined;

  for (const [order, message] of messages.entries()) {
    const { id, type, content, metadata, timestamp } = message;
    // Taken over and cleared at once, so that a shell call counts as adjacent for the very next
    // message only.
    const before = adjacent;
    adjacent = undefined;
    const addServices = (kind: ServiceEvidence['kind'], artifacts: Artifact[]) => {
      for (const artifact of artifacts) {
        services.push({ kind, order, artifact: { ...artifact, createdAt: timestamp || artifact.createdAt } });
      }
    };
    if (type === CoworkMessageType.Assistant && content && !metadata?.isThinking) {
      // Kept even if this message names no service, because a later one in the turn may.
      const candidates = collectProjectDirectoryCandidatesFromText(content, workingDirectory, id);
      if (candidates.length > 0) directories.push({ kind: 'text', order, candidates });
      addServices(
        'assistant',
        parseLocalServiceUrlsFromText(content, id, sessionId, { projectDirectory: workingDirectory }),
      );
    } else if (type === CoworkMessageType.ToolUse) {
      if (isShellTool(metadata?.toolName)) {
        const { candidates, context } = getShellDirectoryEvidence(message, workingDirectory);
        // A call that names no directory leaves no hint, but its context is still remembered for
        // its result.
        if (candidates.length > 0) directories.push({ kind: 'tool', order, candidates, ...context });
        if (metadata?.toolUseId) contextById.set(metadata.toolUseId, context);
        adjacent = context;
      }
      addServices('browser', getBrowserLocalServiceArtifacts(message, sessionId));
    } else if (type === CoworkMessageType.ToolResult) {
      // An id must match exactly. Only a result without one falls back to the call right before
      // it.
      const context = metadata?.toolUseId ? contextById.get(metadata.toolUseId) : before;
      const candidate = context && extractPwdResultCandidate(message, context, workingDirectory);
      if (candidate) directories.push({ kind: 'tool', order, candidates: [candidate], ...context });
    }
  }
  return { services, directories };
}

const { ToolCdCommand, ToolPwdResult } = ShareDeploymentCandidateSource;

/** The directories of a service, those of the call that has started it first. */
function getCandidatesForServiceEvidence(
  { order, artifact }: ServiceEvidence,
  evidence: readonly DirectoryEvidence[],
): ProjectDirectoryCandidate[] {
  // The newest first, so each find below yields the latest hint. A hint in the service's own
  // message counts, a later one does not.
  const earlier = evidence.filter(item => item.order <= order).reverse();
  const ofTools = earlier.filter(({ kind }) => kind === 'tool');
  const port = portOf(artifact.url || artifact.content);
  const isOfPort = ({ ports, explicitPortBindings, isServiceStart }: DirectoryEvidence) =>
    port !== undefined && ((isServiceStart && ports?.has(port)) || explicitPortBindings?.has(port));
  const isExplicit = ({ candidates }: DirectoryEvidence) =>
    candidates.some(({ source }) => source === ToolCdCommand || source === ToolPwdResult);
  // The groups stand in order of preference, and a directory keeps the place where it first turns
  // up. The last tool call of all comes at the end, as the weakest hint.
  return mergeCandidates(
    ...ofTools.filter(isOfPort).map(({ candidates }) => candidates),
    ofTools.find(({ isServiceStart }) => isServiceStart)?.candidates,
    artifact.localService?.projectCandidates,
    ofTools.find(isExplicit)?.candidates,
    earlier.find(({ kind }) => kind === 'text')?.candidates,
    ofTools[0]?.candidates,
  );
}

function portOf(url: string): number | undefined {
  const port = URL.canParse(url) ? Number(new URL(url).port) : 0;
  return port || undefined;
}
