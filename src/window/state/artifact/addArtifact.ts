/*
 * Adds one artifact to the list of its session, working directly on the draft state of the slice.
 * The new record is compared with the listed ones by id first, then within its own message by
 * port, file path or media address, depending on what it is. The decision is then carried out: a
 * replacement takes the position of the old record, and the preview tab is moved to the new id.
 */
import type { Artifact } from '@window/services/artifacts/artifact';
import { type DisplayOptions, shouldPreferArtifactForDisplay } from '@window/services/artifacts/display';
import { ArtifactTypeValue } from '@window/services/artifacts/fileKinds';
import { getLocalServicePortIdentityKey } from '@window/services/artifacts/identity';
import { preserveResolvedLocalServiceProjectMetadata } from '@window/services/artifacts/localServiceProject';
import { normalizeFilePathForDedup } from '@window/services/artifacts/paths';
import type { ArtifactState } from './state';
import { replacePreviewTabArtifactId } from './tabs';

/** Decides whether a new record replaces a listed one, is ignored or is appended. */
type Decision = { replaces: Artifact } | 'drop' | 'append';

/** Within one message each thing is listed once, by the record that knows most of it. */
export function addArtifactToSession(
  state: ArtifactState,
  sessionId: string,
  artifact: Artifact,
  options: DisplayOptions,
): void {
  state.artifactsBySession[sessionId] ??= [];
  const listed = state.artifactsBySession[sessionId]!;
  const decision = decide(listed, artifact, options);
  if (decision === 'drop') return;
  if (decision === 'append') {
    listed.push(artifact);
    return;
  }
  const { replaces } = decision;
  const isSame = replaces.id === artifact.id;
  // Only an update under the same id is merged with the old record. A record with another id goes
  // in as it is.
  listed[listed.indexOf(replaces)] = isSame
    ? preserveResolvedLocalServiceProjectMetadata(replaces, artifact)
    : artifact;
  replacePreviewTabArtifactId(state, sessionId, replaces.id, artifact.id);
}

function decide(listed: readonly Artifact[], artifact: Artifact, options: DisplayOptions): Decision {
  // The id is looked up in the whole session, before the message plays a part.
  const known = listed.find(({ id }) => id === artifact.id);
  if (known) return bringsMore(artifact, known) ? { replaces: known } : 'drop';

  // From here on only the same message counts, so a file named in two messages is listed twice.
  const ofMessage = listed.filter(({ messageId }) => messageId === artifact.messageId);
  if (artifact.type === ArtifactTypeValue.LocalService) {
    const service = ofMessage.find(other => other.type === artifact.type && portOf(other) === portOf(artifact));
    if (!service) return 'append';
    return shouldPreferArtifactForDisplay(artifact, service, options) ? { replaces: service } : 'drop';
  }

  if (artifact.filePath) {
    const path = normalizeFilePathForDedup(artifact.filePath);
    const sameFile = ofMessage.find(({ filePath }) => filePath && normalizeFilePathForDedup(filePath) === path);
    if (sameFile) return bringsMore(artifact, sameFile) ? { replaces: sameFile } : 'drop';
  }
  // A medium with a path also gets here when its file isn't listed yet, since its address may be.
  return isMedium(artifact) ? decideOnMedium(ofMessage, artifact) : 'append';
}

/** A medium is often known by its address first, and saved to a file later. */
function decideOnMedium(ofMessage: readonly Artifact[], medium: Artifact): Decision {
  const sameKind = ofMessage.filter(({ type }) => type === medium.type);
  // A saved medium keeps its address in remoteUrl, an unsaved one has it as its content.
  const address = medium.filePath ? medium.remoteUrl : medium.content;
  if (!address) return 'append';
  // The saved copy came first, so the bare address adds nothing.
  if (!medium.filePath && sameKind.some(other => other.filePath && other.remoteUrl === address)) return 'drop';
  // With "u" listed, both a saved copy with remoteUrl "u" and a second bare "u" replace it.
  const unsaved = sameKind.find(other => !other.filePath && other.content === address);
  return unsaved ? { replaces: unsaved } : 'append';
}

/** A record without content never takes the place of loaded content, unless the file was read again. */
const bringsMore = (next: Artifact, current: Artifact) =>
  !!next.content || !current.content || next.contentVersion !== current.contentVersion;

const isMedium = ({ type }: Artifact) => type === ArtifactTypeValue.Image || type === ArtifactTypeValue.Video;

const portOf = ({ url, content }: Artifact) => getLocalServicePortIdentityKey(url || content);
