/*
 * Gathers what a conversation has to show: local web services, files and pictures found in its
 * messages, and files written by tools. Messages go through `findInMessage`, which sorts the finds
 * by how they were made, and `admit`, which resolves paths and drops repeats and unwanted files.
 * That result is cached per message object, so a long conversation isn't parsed again after each
 * turn.
 */
import { CoworkMessageType } from '@shared/cowork/enums';
import type { CoworkMessage } from '@shared/cowork/records';
import { normalizeToolName } from '@window/services/cowork/turns/toolName';
import type { Artifact } from '../artifact';
import {
  isIgnoredArtifactPath,
  isPathInsideDirectory,
  normalizeFilePathForDedup,
  toAbsoluteArtifactPath,
} from '../paths';
import {
  parseFileLinksFromMessage,
  parseFilePathsFromText,
  parseMediaTokensFromText,
  stripFileLinksFromText,
} from './fileArtifacts';
import { parseLocalServiceArtifactsFromMessages } from './localServices';
import { parseRemoteImageArtifactsFromText, parseToolResultMediaArtifacts } from './mediaArtifacts';
import { parseToolArtifact } from './writtenFile';

/** After a turn only its own messages are new. Messages are replaced, never changed in place. */
const foundInMessages = new WeakMap<CoworkMessage, { key: string; artifacts: Artifact[] }>();

/** The web services, what the messages show in their order, then the files that tools wrote. */
export function collectSessionArtifacts(
  messages: readonly CoworkMessage[],
  sessionId: string,
  workingDirectory: string,
): Artifact[] {
  const { calls, results } = pairToolMessages(messages);
  const shown = messages.flatMap(message => {
    // The tool's name stands in the call, not in the result. An empty id is never a key of
    // `calls`, so a message without an id gets no name.
    const toolName = calls.get(toolUseIdOf(message) ?? '')?.metadata?.toolName;
    // Holds what the finds depend on besides the message itself: ids and paths are built from the
    // first two, and the tool's name decides whether a result is searched for paths.
    const key = JSON.stringify([sessionId, workingDirectory, toolName]);
    const known = foundInMessages.get(message);
    if (known?.key === key) return known.artifacts;
    const artifacts = admit(findInMessage(message, toolName, sessionId), workingDirectory);
    foundInMessages.set(message, { key, artifacts });
    return artifacts;
  });
  // Not cached, since whether a file was written depends on another message, the result, which may
  // arrive after the call was first read.
  const written = messages.flatMap((message, index) => {
    if (message.type !== CoworkMessageType.ToolUse) return [];
    const toolUseId = toolUseIdOf(message);
    const next = messages[index + 1];
    // A call with an id waits for the result of that id and ignores its neighbour. Without an id,
    // only a result right after the call is taken as its own.
    const result = toolUseId ? results.get(toolUseId) : next?.type === CoworkMessageType.ToolResult ? next : undefined;
    const artifact = parseToolArtifact(message, result, sessionId);
    const filePath = toAbsoluteArtifactPath(artifact?.filePath ?? '', workingDirectory);
    // Written files don't pass through `admit`: they may lie outside the working directory, and
    // may also appear among `shown` if an answer names them.
    return artifact && !isIgnored(filePath, workingDirectory) ? [{ ...artifact, filePath }] : [];
  });
  const services = parseLocalServiceArtifactsFromMessages(messages, sessionId, { workingDirectory });
  return [...services, ...shown, ...written];
}

/**
 * `||` turns an empty id into undefined, so that calls without a real id aren't paired with each
 * other's results.
 */
const toolUseIdOf = ({ metadata }: CoworkMessage) => metadata?.toolUseId || undefined;

/** The first call and the first result of each id. */
function pairToolMessages(messages: readonly CoworkMessage[]) {
  const calls = new Map<string, CoworkMessage>();
  const results = new Map<string, CoworkMessage>();
  for (const message of messages) {
    const id = toolUseIdOf(message);
    // Gives undefined for messages of other types, which are then skipped.
    const ofKind = { [CoworkMessageType.ToolUse]: calls, [CoworkMessageType.ToolResult]: results }[
      message.type as string
    ];
    if (id && ofKind && !ofKind.has(id)) ofKind.set(id, message);
  }
  return { calls, results };
}

/** What it takes for a found file to be listed: a link says more than a path that is merely mentioned. */
interface Found {
  linked?: Artifact[];
  mentioned?: Artifact[];
  media?: Artifact[];
  remote?: Artifact[];
}

function findInMessage(message: CoworkMessage, toolName: unknown, sessionId: string): Found {
  const { id, type, content, metadata } = message;
  if (type === CoworkMessageType.Assistant) return metadata?.isThinking ? {} : findInText(message, sessionId);
  if (type !== CoworkMessageType.ToolResult && type !== CoworkMessageType.System) return {};

  const assets = parseToolResultMediaArtifacts(message, sessionId);
  // Listed assets win over the text of the same message, which isn't searched at all then. Those
  // with a file are resolved and checked for repeats like other files; those with only an address
  // go on as remote.
  if (assets.length > 0) {
    return { media: assets.filter(({ filePath }) => filePath), remote: assets.filter(({ filePath }) => !filePath) };
  }
  if (type === CoworkMessageType.System) return findInText(message, sessionId);
  // These paths join the media, so `admit` takes them wherever they lie, even from outside the
  // working directory.
  const paths = shouldParseFilePathsFromToolResult(toolName)
    ? parseFilePathsFromText(content, id, sessionId, 'artifact-toolresult')
    : [];
  return {
    media: [...parseMediaTokensFromText(content, id, sessionId), ...paths],
    remote: parseRemoteImageArtifactsFromText(content, id, sessionId, 'artifact-remote-toolresult'),
  };
}

function findInText({ id, type, content }: CoworkMessage, sessionId: string): Found {
  if (!content) return {};
  const isSystem = type === CoworkMessageType.System;
  // Links are cut out of the text before it is searched for paths, or the target of a link would
  // be found a second time as a mention.
  return {
    linked: parseFileLinksFromMessage(content, id, sessionId),
    mentioned: parseFilePathsFromText(
      stripFileLinksFromText(content),
      id,
      sessionId,
      isSystem ? 'artifact-system-path' : undefined,
    ),
    remote: parseRemoteImageArtifactsFromText(
      content,
      id,
      sessionId,
      isSystem ? 'artifact-remote-system' : 'artifact-remote-assistant',
    ),
  };
}

/**
 * Matches anywhere in the name: `mcp__office__create_document` passes through `create`, `exec`
 * doesn't.
 */
const MAKES_FILES = /generate|create|export|convert|render|screenshot|save|download/;

/** Tools that make files say where. What a command prints or a search finds is no result. */
const shouldParseFilePathsFromToolResult = (toolName: unknown): boolean =>
  typeof toolName === 'string' && MAKES_FILES.test(normalizeToolName(toolName));

/** Someone who works in a hidden folder wants to see what is made there. */
const isIgnored = (path: string, workingDirectory: string) =>
  isIgnoredArtifactPath(
    isPathInsideDirectory(path, workingDirectory) ? path.slice(workingDirectory.trim().length) : path,
  );

/** Each file once per message, by the way of finding it that says most. */
function admit({ linked = [], mentioned = [], media = [], remote = [] }: Found, workingDirectory: string): Artifact[] {
  const seen = new Set<string>();
  // The calls of `take` share `seen`, so their order decides which find of a file is kept.
  const take = (artifacts: Artifact[], isAdmitted: (path: string) => boolean) =>
    artifacts.flatMap(artifact => {
      const filePath = toAbsoluteArtifactPath(artifact.filePath ?? '', workingDirectory);
      const key = normalizeFilePathForDedup(filePath);
      // Only an admitted path is added to `seen`; one refused here stays open to a later, looser
      // rule.
      if (!key || seen.has(key) || !isAdmitted(filePath)) return [];
      seen.add(key);
      // The id stays as the parser numbered it, so dropped finds leave gaps in the numbers.
      return [{ ...artifact, filePath }];
    });
  const isOwn = (path: string) => !isIgnored(path, workingDirectory);
  // Without a working directory there is nothing to be near to, and mentions from anywhere are
  // taken.
  const isNear = (path: string) => !workingDirectory.trim() || isPathInsideDirectory(path, workingDirectory);
  // With the folder `/w`, a link to `/elsewhere/a.md` is listed but a mere mention of it isn't.
  // Remote pictures are known by address, not by path, and pass unchanged.
  return [
    ...take(linked, isOwn),
    ...take(mentioned, path => isOwn(path) && isNear(path)),
    ...take(media, () => true),
    ...remote,
  ];
}
