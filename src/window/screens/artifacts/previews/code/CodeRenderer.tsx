/*
 * Shows the text of an artifact in a read-only code editor, coloured for its language. The text
 * comes from useTextContent and passes through PreviewFrame, which hands it to the function inside
 * it; an empty text gives a message instead of an editor.
 */
import { type Artifact, ArtifactTypeValue } from '@window/services/artifacts';
import { getFileExtension } from '@window/services/artifacts/fileKinds';
import { t } from '@window/services/i18n';
import { useIsDark } from '@window/widgets/text';
import { useLanguageSupport } from '@window/widgets/text/code/editor/useLanguageSupport';
import { useReadOnlyEditor } from '@window/widgets/text/code/editor/useReadOnlyEditor';
import { useState } from 'react';
import { PreviewFrame, PreviewMessage } from '../frame/PreviewFrame';
import { useTextContent } from '../frame/useTextContent';
import type { PreviewProps } from '../types';

/** A file as its author writes it. */
export default function CodeRenderer({ artifact }: PreviewProps) {
  const file = useTextContent(artifact);
  return (
    <PreviewFrame artifact={artifact} file={file} notice={file.data?.notice}>
      {({ text }) =>
        text ? (
          <CodeText text={text} lang={languageOf(artifact)} />
        ) : (
          <PreviewMessage>{t('artifactNoContent')}</PreviewMessage>
        )
      }
    </PreviewFrame>
  );
}

/**
 * A component of its own, because the editor's hooks may not be called inside the function given
 * to PreviewFrame.
 */
function CodeText({ text, lang }: { text: string; lang: string }) {
  // State and not a ref: setting the element draws again, and so the editor hook gets its
  // container.
  const [container, setContainer] = useState<HTMLElement | null>(null);
  const langSupport = useLanguageSupport(lang);
  useReadOnlyEditor({ container, doc: text, isDark: useIsDark(), wrap: false, langSupport });
  return <div ref={setContainer} className="h-full overflow-hidden [&>.cm-editor]:h-full" />;
}

/** The ending of its file says more about a program than its kind does. */
function languageOf({ type, language, fileName, filePath = '' }: Artifact): string {
  if (language) return language;
  // Comes before the file's ending, so a Mermaid file is coloured as markdown whatever its name.
  if (type === ArtifactTypeValue.Mermaid) return 'markdown';
  return getFileExtension(fileName || filePath) || type;
}
