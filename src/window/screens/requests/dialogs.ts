import type { CoworkPendingPermission, CoworkPermissionResult } from '@shared/cowork/records';
import { isRecord } from '@shared/json';
import type { RefObject } from 'react';

/** Both dialogs of a request take these, so the frame can put either into its place. */
export interface RequestDialogProps {
  permission: CoworkPendingPermission;
  onRespond(result: CoworkPermissionResult): void;
  onMinimize(): void;
  /** True while minimised: nothing is drawn, but the choices are kept. */
  hidden?: boolean;
  taskTitle?: string;
  /** Receives what the user types as a free answer, so that it survives the dialog. */
  typedAnswer: RefObject<string>;
}

export const allow = (
  { toolInput }: Pick<CoworkPendingPermission, 'toolInput'>,
  answers?: Record<string, string>,
): CoworkPermissionResult => ({
  behavior: 'allow',
  updatedInput: { ...(isRecord(toolInput) && toolInput), ...(answers && { answers }) },
});

export const DENY: CoworkPermissionResult = { behavior: 'deny' };
