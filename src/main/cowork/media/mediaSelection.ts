import { MediaSelectionMode } from '@shared/cowork/enums';
import type { CoworkMediaReference, CoworkMediaSelection } from '@shared/cowork/records';
import { canonicalizeMediaModelId, mediaModelDisplayName } from '@shared/mediaModelAliases';
import type Database from 'better-sqlite3';
import { getCoworkParentSessionId, MAX_PARENT_LOOKUP_DEPTH } from '../store/sessions/parentSession';

/** What the user chose and mentioned for the turn that runs in each session. It ends with the run. */
export const mediaSelectionBySession = new Map<string, CoworkMediaSelection>();
export const mediaReferencesBySession = new Map<string, CoworkMediaReference[]>();

/** The selection with its models under the names that the service knows. */
export function normalizeMediaSelectionState(selection?: CoworkMediaSelection): CoworkMediaSelection | undefined {
  if (!selection) return undefined;
  const modelId = canonicalizeMediaModelId(selection.modelId) || undefined;
  const imageModelId = canonicalizeMediaModelId(selection.imageModelId) || undefined;
  const videoModelId = canonicalizeMediaModelId(selection.videoModelId) || undefined;
  const named = modelId ?? imageModelId ?? videoModelId;
  return {
    ...selection,
    modelId,
    imageModelId,
    videoModelId,
    modelName: named ? mediaModelDisplayName(named, selection.modelName) : selection.modelName,
  };
}

/** The selection that counts for a session: its own, else that of the nearest parent whose turn is running. */
export function resolveMediaSelectionForSession(
  db: Database.Database,
  sessionId?: string,
): CoworkMediaSelection | undefined {
  const visited = new Set<string>();
  let id: string | null = sessionId?.trim() || null;
  while (id && !visited.has(id) && visited.size < MAX_PARENT_LOOKUP_DEPTH) {
    visited.add(id);
    const selection = normalizeMediaSelectionState(mediaSelectionBySession.get(id));
    if (selection && selection.mode !== MediaSelectionMode.None) return selection;
    try {
      id = getCoworkParentSessionId(db, id);
    } catch (error) {
      console.warn('[MediaGeneration] failed to resolve parent media selection:', error);
      return undefined;
    }
  }
  return undefined;
}
