/*
 * Plays a film from the artifact's file or, without one, from its content. A file goes through the
 * frame, which supplies its version, and that version becomes part of the address. `Player` then
 * walks through the sources it is given, moving on with each error, until one plays or none is
 * left.
 */
import { t } from '@window/services/i18n';
import { useLoadableSrc } from '@window/services/loadableSrc';
import { pathToLocalFileSrc } from '@window/services/localFileSrc';
import { useMemo, useState } from 'react';
import { FileInfoFallback } from '../frame/FileInfoFallback';
import { PreviewFrame, PreviewMessage } from '../frame/PreviewFrame';
import { useFileVersion } from '../frame/useFileVersion';
import type { PreviewProps } from '../types';

/** Where a film can be played from. The time keeps the browser from playing an older film of the same name. */
export const buildVideoSources = (filePath: string | undefined, createdAt: number): string[] =>
  filePath ? [`${pathToLocalFileSrc(filePath)}?v=${createdAt}`] : [];

export default function VideoRenderer({ artifact }: PreviewProps) {
  if (!artifact.filePath) return <Player artifact={artifact} sources={artifact.content ? [artifact.content] : []} />;
  return <FileVideo artifact={artifact} />;
}

function FileVideo({ artifact }: PreviewProps) {
  const file = useFileVersion(artifact);
  // Until a version is known, the time of creation stands in for it.
  const time = file.data || artifact.createdAt;
  // A new version changes the address and with it the key of `Player`, so a rewritten file starts
  // again at the first source with no old error or aspect ratio.
  const sources = useMemo(() => buildVideoSources(artifact.filePath, time), [artifact.filePath, time]);
  return (
    <PreviewFrame artifact={artifact} file={file}>
      {() => <Player key={sources[0]} artifact={artifact} sources={sources} />}
    </PreviewFrame>
  );
}

function Player({ artifact, sources }: PreviewProps & { sources: readonly string[] }) {
  const [index, setIndex] = useState(0);
  const [aspectRatio, setAspectRatio] = useState<string>();
  const source = sources[index];
  const src = useLoadableSrc(source);
  // With one source, an error makes `index` 1 and `source` undefined, which passes this line and
  // ends in the fallback below.
  if (sources.length === 0 || (source && !src)) return <PreviewMessage>{t('artifactVideoLoading')}</PreviewMessage>;
  if (!source) return <FileInfoFallback artifact={artifact} reason={t('artifactVideoError')} />;
  return (
    <div className="grid h-full place-items-center p-4">
      {/* biome-ignore lint/a11y/useMediaCaption: the agent's films come without one */}
      <video
        key={source}
        src={src}
        controls
        playsInline
        preload="metadata"
        className="max-h-full max-w-full bg-black"
        style={{ aspectRatio }}
        onLoadedMetadata={({ currentTarget: { videoWidth, videoHeight } }) => {
          // A size of zero would give a useless ratio, so the style then stays unset.
          if (videoWidth > 0 && videoHeight > 0) setAspectRatio(`${videoWidth} / ${videoHeight}`);
        }}
        onError={() => setIndex(index + 1)}
      />
    </div>
  );
}
