/*
 * Checks and converts what the user sends with a prompt, before a turn is run. `requirePrompt`
 * refuses a request that says nothing, `readAttachments` validates what is attached, and
 * `buildTurnOptions` combines its result with the system prompt and the selections. The last step
 * also writes to the media maps shared by session id, so it needs the id of an existing session
 * and belongs after the checks.
 */
import { formatCoworkImageAttachmentLimit, validateCoworkImageAttachmentSize } from '@shared/cowork/attachments/images';
import { normalizeCoworkSelectedTextSnippets } from '@shared/cowork/attachments/selectedText';
import { selectedTextErrorKeys } from '@shared/cowork/attachments/selectedTextErrors';
import { normalizeBrowserAnnotationBatches } from '@shared/cowork/browserAnnotations';
import { MediaSelectionMode } from '@shared/cowork/enums';
import type { CoworkImageAttachment, CoworkSelectedTextSnippet, CoworkTurnSelections } from '@shared/cowork/records';
import { hasText } from '@shared/cowork/text';
import {
  mediaReferencesBySession,
  mediaSelectionBySession,
  normalizeMediaSelectionState,
} from '../media/mediaSelection';
import type { CoworkTurnOptions } from '../runtime';
import { t } from '../texts';

type TurnRequest = CoworkTurnSelections & { prompt: string };

/** Throws for an empty prompt, unless something else says what to do. */
export function requirePrompt(request: TurnRequest): void {
  const { prompt, imageAttachments, selectedTextSnippets, browserAnnotations } = request;
  const saysSomething =
    hasText(prompt) ||
    !!imageAttachments?.length ||
    !!selectedTextSnippets?.length ||
    normalizeBrowserAnnotationBatches(browserAnnotations).length > 0;
  // The prompt must be a string even if there are attachments. An empty one is fine with an image,
  // but a missing one is refused.
  if (typeof prompt !== 'string' || !saysSomething) throw new Error(t('coworkPromptRequired'));
}

/** Reads the attachments. Throws if one of them is invalid. */
export function readAttachments(
  request: TurnRequest,
): Pick<CoworkTurnOptions, 'imageAttachments' | 'selectedTextSnippets' | 'browserAnnotations'> {
  const selectedTextSnippets = normalizeSelectedTextSnippetsForIpc(request.selectedTextSnippets);
  const images = validateCoworkImageAttachmentsForRuntime(request.imageAttachments);
  if (!images.ok) throw new Error(images.error);
  const browserAnnotations = normalizeBrowserAnnotationBatches(request.browserAnnotations);
  // Snippets and annotations are returned in normalized form, the images as they were sent.
  return { imageAttachments: request.imageAttachments, selectedTextSnippets, browserAnnotations };
}

export function validateCoworkImageAttachmentsForRuntime(
  attachments: CoworkImageAttachment[] = [],
): { ok: true } | { ok: false; error: string } {
  // Stops at the first image that is refused, so the error names just one even if several are too
  // large.
  const refused = attachments.find(attachment => !validateCoworkImageAttachmentSize(attachment).ok);
  if (!refused) return { ok: true };
  return {
    ok: false,
    error: `Image attachment ${refused.name} exceeds the ${formatCoworkImageAttachmentLimit()} limit.`,
  };
}

/** Returns the options for the runtime. Also stores the media selection for tools that need it during the run. */
export function buildTurnOptions(
  sessionId: string,
  request: TurnRequest,
  attachments: ReturnType<typeof readAttachments>,
  systemPrompt: string | undefined,
): CoworkTurnOptions {
  const mediaSelection = normalizeMediaSelectionState(request.mediaSelection);
  // No selection and the mode `None` both clear the entry. Otherwise this turn would use the
  // selection of an earlier one.
  if (mediaSelection && mediaSelection.mode !== MediaSelectionMode.None) {
    mediaSelectionBySession.set(sessionId, mediaSelection);
  } else {
    mediaSelectionBySession.delete(sessionId);
  }
  // An empty list also clears the references of the previous turn.
  if (request.mediaReferences?.length) mediaReferencesBySession.set(sessionId, request.mediaReferences);
  else mediaReferencesBySession.delete(sessionId);

  // The runtime's skills can differ from those shown with the message. With `runtimeSkillIds` a, b
  // and `activeSkillIds` a, the runtime gets both and the message shows a. Without
  // `runtimeSkillIds` both use the active ones, but an empty list counts as given.
  return {
    ...attachments,
    systemPrompt,
    skillIds: request.runtimeSkillIds ?? request.activeSkillIds,
    messageSkillIds: request.activeSkillIds,
    kitIds: request.kitIds,
    kitReferences: request.kitReferences,
    resolvedKitCapabilities: request.resolvedKitCapabilities,
    mediaSelection,
    mediaReferences: request.mediaReferences,
  };
}

function normalizeSelectedTextSnippetsForIpc(value: unknown): CoworkSelectedTextSnippet[] {
  const result = normalizeCoworkSelectedTextSnippets(value);
  if (!result.success) throw new Error(t(selectedTextErrorKeys[result.error]));
  const { snippets } = result;
  if (snippets.length > 0) {
    // Only amounts are logged, not the excerpts: texts of 10 and 5 characters give 2 excerpts, 15
    // characters.
    const chars = snippets.reduce((total, { text }) => total + text.length, 0);
    console.log(`[CoworkSelectedText] ${snippets.length} excerpts, ${chars} characters.`);
  }
  return snippets;
}
