import { t } from '@window/services/i18n';
import { pathToLocalFileSrc } from '@window/services/localFileSrc';
import { useMemo, useState } from 'react';
import { FileInfoFallback } from '../frame/FileInfoFallback';
import { PreviewMessage } from '../frame/PreviewFrame';
import type { PreviewProps } from '../types';

/** Where a film can be played from. The time keeps the browser from playing an older film of the same name. */
export const buildVideoSources = (filePath: string | undefined, createdAt: number): string[] =>
  filePath ? [`${pathToLocalFileSrc(filePath)}?v=${createdAt}`] : [];

export default function VideoRenderer({ artifact }: PreviewProps) {
  const { contentVersion, createdAt, filePath, content } = artifact;
  const version = contentVersion ?? createdAt;
  const sources = useMemo(
    () => (filePath ? buildVideoSources(filePath, version) : content ? [content] : []),
    [filePath, version, content],
  );
  return <Player key={sources[0]} artifact={artifact} sources={sources} />;
}

function Player({ artifact, sources }: PreviewProps & { sources: readonly string[] }) {
  const [index, setIndex] = useState(0);
  const [aspectRatio, setAspectRatio] = useState<string>();
  const source = sources[index];
  if (sources.length === 0) return <PreviewMessage>{t('artifactVideoLoading')}</PreviewMessage>;
  if (!source) return <FileInfoFallback artifact={artifact} reason={t('artifactVideoError')} />;
  return (
    <div className="grid h-full place-items-center p-4">
      {/* biome-ignore lint/a11y/useMediaCaption: the agent's films come without one */}
      <video
        key={source}
        src={source}
        controls
        playsInline
        preload="metadata"
        className="max-h-full max-w-full bg-black"
        style={{ aspectRatio }}
        onLoadedMetadata={({ currentTarget: { videoWidth, videoHeight } }) => {
          if (videoWidth > 0 && videoHeight > 0) setAspectRatio(`${videoWidth} / ${videoHeight}`);
        }}
        onError={() => setIndex(index + 1)}
      />
    </div>
  );
}
