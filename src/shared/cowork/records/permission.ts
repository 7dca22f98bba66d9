/** An approval or a question that the agent is waiting for. */
export interface CoworkPermissionRequest {
  requestId: string;
  toolName: string;
  toolInput: Record<string, unknown>;
  toolUseId?: string | null;
}

export interface CoworkPermissionResult {
  behavior: 'allow' | 'deny';
  /** For questions, `answers` maps each question to the chosen label. Several labels are joined by "|||". */
  updatedInput?: Record<string, unknown>;
  message?: string;
}

export interface CoworkPendingPermission extends CoworkPermissionRequest {
  sessionId: string;
}

export interface AskUserQuestionOption {
  label: string;
  description?: string;
}

export interface AskUserQuestion {
  question: string;
  header?: string;
  title?: string;
  subtitle?: string;
  options: AskUserQuestionOption[];
  multiSelect?: boolean;
}
