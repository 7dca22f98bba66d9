/*
 * Keeps the values and their type in one place: the object serves at run time, and the type of the
 * same name is derived from it. A new entry in the object therefore extends the type too.
 */
import type { ValueOf } from '../valueOf';

/** How the project directory of a local web service was found. */
export const ShareDeploymentCandidateSource = {
  Process: 'process',
  ProcessCwd: 'process_cwd',
  ArtifactMetadata: 'artifact_metadata',
  TextLabeledPath: 'text_labeled_path',
  TextFileLink: 'text_file_link',
  TextCdCommand: 'text_cd_command',
  TextCommonParent: 'text_common_parent',
  ToolWorkingDirectory: 'tool_working_directory',
  ToolCdCommand: 'tool_cd_command',
  ToolPwdResult: 'tool_pwd_result',
  Workspace: 'workspace',
  WorkspaceChild: 'workspace_child',
  Cache: 'cache',
  Manual: 'manual',
} as const;
/**
 * Relies on `as const` above. Without it the values would widen to `string`, and any text would be
 * accepted.
 */
export type ShareDeploymentCandidateSource = ValueOf<typeof ShareDeploymentCandidateSource>;
