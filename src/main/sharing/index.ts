/*
 * Connects a preview server to the bridge, where two requests open a session for a file and a
 * third ends it, and stops the server together with the program.
 */
import path from 'node:path';
import type { Main } from '@main/app/types';
import { artifact } from '@shared/artifacts/bridge';
import { PreviewServer } from './preview/previewServer';

/** Starts the preview of the user's files. */
export function startSharing({ bridge, shell, onStop }: Main): void {
  // Built from the program's own directory, so it does not depend on the working directory.
  const previews = new PreviewServer(path.join(shell.app.paths.app, 'dist/slides.js'));
  onStop('previewServer', () => previews.stop());
  const failure = 'Failed to create preview session';
  bridge.handle(artifact.createPreviewSession, failure, file => previews.createPreviewSession(file));
  bridge.handle(artifact.createOfficePreviewSession, failure, file => previews.createOfficePreviewSession(file));
  bridge.answer(artifact.destroyPreviewSession, sessionId => previews.destroyPreviewSession(sessionId));
}
