import type { PayloadAction } from '@reduxjs/toolkit';
import type { CoworkPendingPermission } from '@shared/cowork/records';
import type { CoworkState } from './state';

export const permissionActions = {
  /** A reloaded window also asks for open requests, so the same one may arrive twice. */
  enqueuePendingPermission(state: CoworkState, { payload }: PayloadAction<CoworkPendingPermission>) {
    if (state.pendingPermissions.some(({ requestId }) => requestId === payload.requestId)) return;
    state.pendingPermissions.push(payload);
  },

  /** Without a request id, the first one is removed. */
  dequeuePendingPermission(state: CoworkState, { payload }: PayloadAction<{ requestId?: string } | undefined>) {
    const requestId = payload?.requestId;
    if (requestId === undefined) state.pendingPermissions.shift();
    else state.pendingPermissions = state.pendingPermissions.filter(request => request.requestId !== requestId);
  },

  showPermission(state: CoworkState, { payload }: PayloadAction<string>) {
    state.shownPermissionId = payload;
    state.minimizedPermissionIds = state.minimizedPermissionIds.filter(id => id !== payload);
  },

  minimizePermission(state: CoworkState, { payload }: PayloadAction<string>) {
    state.shownPermissionId = null;
    state.minimizedPermissionIds.push(payload);
  },

  /** Closes the dialog for now. Its request stays the next one to open. */
  postponePermission(state: CoworkState) {
    state.shownPermissionId = null;
  },

  clearPendingPermissions(state: CoworkState) {
    state.pendingPermissions = [];
    state.shownPermissionId = null;
    state.minimizedPermissionIds = [];
  },
};
