import type { Artifact } from '@window/services/artifacts';
import { createContext, useContext } from 'react';
import { openResult } from './openPreview';

/** Where a conversation has no panel beside it, it says here how its results are shown. */
const PreviewOpener = createContext<(artifact: Artifact) => void>(openResult);
export const PreviewOpenerProvider = PreviewOpener.Provider;
export const usePreviewOpener = () => useContext(PreviewOpener);
