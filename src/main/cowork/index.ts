export type { CoworkAccess } from './coworkAccess';
export {
  mediaReferencesBySession,
  mediaSelectionBySession,
  normalizeMediaSelectionState,
  resolveMediaSelectionForSession,
} from './media/mediaSelection';
export { validateCoworkImageAttachmentsForRuntime } from './requests/turnInput';
export * from './runtime';
export { ensureCoworkTempGitignore, findCoworkTempRoot, getCoworkTempDirPath } from './scratch/directory';
export { openCowork, startCowork } from './start';
export { CoworkStore } from './store/coworkStore';
export { getCoworkParentSessionId, MAX_PARENT_LOOKUP_DEPTH } from './store/sessions/parentSession';
