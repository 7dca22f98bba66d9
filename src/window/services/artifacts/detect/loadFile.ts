import type { Artifact } from '../artifact';
import { toAbsoluteArtifactPath } from '../paths';

/**
 * The artifact, if its file is there. What is in the file is read by whoever shows it: a session may have made more
 * than fits into memory.
 */
export async function loadDetectedFileArtifact(
  artifact: Artifact,
  workingDirectory: string,
): Promise<Artifact | undefined> {
  if (!artifact.filePath) return undefined;
  const filePath = toAbsoluteArtifactPath(artifact.filePath, workingDirectory);
  const answer = await window.desktopBridge.dialog.statFile(filePath).catch(() => undefined);
  return answer?.success && answer.isFile ? { ...artifact, content: '', filePath } : undefined;
}
