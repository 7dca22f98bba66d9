/*
 * Derives an artifact from the input of a tool call, without reading the file itself. The call
 * needs a listed tool name and an input, its result must not report an error, and the extension of
 * the path must map to a known type. Otherwise the answer is undefined.
 */
import type { CoworkMessage } from '@shared/cowork/records';
import { hasText } from '@shared/cowork/text';
import { normalizeToolName } from '@window/services/cowork/turns/toolName';
import type { Artifact } from '../artifact';
import {
  getArtifactTypeFromExtension,
  getFileExtension,
  getFileName,
  isBinaryDocumentExtension,
  isImageExtension,
  isVideoExtension,
} from '../fileKinds';
import { normalizeArtifactFilePath } from '../paths';

const WRITE_TOOL_NAMES = new Set(['write', 'writefile', 'createfile', 'savefile', 'filewrite']);
/**
 * The order is the priority: the first key whose value has text supplies the path.
 */
const PATH_KEYS = ['file_path', 'path', 'filePath', 'target_file', 'targetFile'];

/**
 * The file that a tool call wrote. A call without a result counts as successful, since the result may have been lost.
 */
export function parseToolArtifact(
  toolUse: CoworkMessage,
  toolResult: CoworkMessage | undefined,
  sessionId: string,
): Artifact | undefined {
  const { toolName, toolInput } = toolUse.metadata ?? {};
  if (!hasText(toolName) || !toolInput || !WRITE_TOOL_NAMES.has(normalizeToolName(toolName))) return undefined;
  if (toolResult?.metadata?.isError || toolResult?.metadata?.error) return undefined;
  // A call without a path gives an empty string here, which has no extension and so ends at the
  // type check.
  const path = normalizeArtifactFilePath(extractFilePath(toolInput));
  const extension = getFileExtension(path);
  const type = getArtifactTypeFromExtension(extension);
  if (!type) return undefined;

  // Decides whether the text from the input is kept as content. A "csv" keeps it, while an "svg"
  // counts as an image and gets empty content.
  const isBinary = [isImageExtension, isVideoExtension, isBinaryDocumentExtension].some(is => is(extension));
  const fileName = getFileName(path);
  return {
    id: `artifact-tool-${toolUse.id}`,
    messageId: toolUse.id,
    sessionId,
    type,
    title: fileName,
    fileName,
    filePath: path,
    content: !isBinary && typeof toolInput.content === 'string' ? toolInput.content : '',
    createdAt: toolUse.timestamp || Date.now(),
  };
}

function extractFilePath(toolInput: Record<string, unknown>): string {
  const path = PATH_KEYS.map(key => toolInput[key]).find(hasText);
  return path ?? '';
}
