import type { Artifact } from '@window/services/artifacts';
import { createContext, useContext } from 'react';
import { openPreview } from './openPreview';

/** Where a conversation has no panel beside it, it says here how its results are shown. */
const PreviewOpener = createContext<(artifact: Artifact) => void>(openPreview);
export const PreviewOpenerProvider = PreviewOpener.Provider;
export const usePreviewOpener = () => useContext(PreviewOpener);
