import { MediaSelectionMode } from '@shared/cowork/enums';
import type { CoworkMediaReference, CoworkMediaSelection } from '@shared/cowork/records';
import { canonicalizeMediaModelId, mediaModelDisplayName } from '@shared/mediaModelAliases';
import type Database from 'better-sqlite3';
import { getCoworkParentSessionId, MAX_PARENT_LOOKUP_DEPTH } from '../store/sessions/parentSession';

/** The media settings of the running turn in each session. Removed when the run ends. */
export const mediaSelectionBySession = new Map<string, CoworkMediaSelection>();
export const mediaReferencesBySession = new Map<string, CoworkMediaReference[]>();

/** Replaces model aliases by the names that the service uses. */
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

/** Returns the session's selection, else that of the closest parent with a running turn. */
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
