/*
 * Turns finished tasks and requests that wait for an answer into system notifications, and takes
 * them back once they are dealt with. A finished task passes the checks on mode, focus and helper
 * sessions, and is also kept as pending if the window lacks the focus; the number pending feeds
 * the program's icon and the tray. A request passes its own checks and stays in a second map until
 * it is answered, clicked, viewed, pushed out or switched off. Both kinds share one
 * ShownNotifications, which holds what is on screen, so their ids must not collide.
 */
import {
  classifyWaitingNotificationKind,
  type NotificationSettings,
  TaskCompletionNotificationMode,
  WaitingNotificationKind,
} from '@shared/app/notificationSettings';
import { SESSION_AGNOSTIC_PERMISSION_SESSION_ID } from '@shared/cowork/constants';
import type { Shell, ShellWindow } from '@shell/types';
import { t } from '../texts';
import type { TrayReminder } from '../tray';
import type { Notifications } from '../types';
import { ShownNotifications } from './shownNotifications';

/**
 * Answers whose request never arrives would otherwise pile up for as long as the program runs.
 */
const MAX_RESOLVED_REQUEST_ID_REFERENCES = 200;
/**
 * Marks the ids of finished tasks, so that clearAllCompletions can pick them out; ids of requests
 * begin with "permission-" instead.
 */
const COMPLETION = 'complete-';

export interface SessionForNotification {
  title: string;
  /** It works for another session, whose task is not done yet. */
  isHelper: boolean;
}

export interface NotificationDeps {
  system: Shell['notifications'];
  /** The path of a picture. */
  icon: string | undefined;
  getWindow(): ShellWindow | undefined;
  /**
   * Called anew for each completion and request, so a changed setting counts from the next one on.
   */
  getSettings(): NotificationSettings;
  findSession(sessionId: string): SessionForNotification | null;
  focusMainWindow(reason: string): void;
  openSession(sessionId: string): void;
  updateTrayReminder(reminder: TrayReminder): void;
  /** Shows the number of completed tasks at the program's icon in the Dock or taskbar. */
  showCount(count: number): void;
}

interface Waiting {
  sessionId: string;
  kind: WaitingNotificationKind;
  /**
   * Leads from a notification back to its request when ShownNotifications reports only the id it
   * pushed out.
   */
  notificationId: string;
}

/** Tells the user what happens in sessions that are not on screen. */
export class DesktopNotificationManager implements Notifications {
  /** Sessions that have ended a task since the user last looked, and when. */
  private readonly pendingCompletions = new Map<string, number>();
  private readonly waiting = new Map<string, Waiting>();
  /** Requests that were answered before we heard of them. */
  private readonly resolvedRequestIds = new Set<string>();
  /**
   * Says which session is selected, not that anybody sees it; isViewed also asks for the focus.
   */
  private activeSessionId: string | null = null;
  private readonly shown: ShownNotifications;

  constructor(private readonly deps: NotificationDeps) {
    // Called when the oldest notification had to make room. It is closed by then, so only the
    // waiting entry has to go. Finished tasks match no entry and stay pending, since the user has
    // still not seen them.
    this.shown = new ShownNotifications(deps.system, id => {
      for (const [requestId, { notificationId }] of this.waiting) {
        if (notificationId === id) this.waiting.delete(requestId);
      }
    });
  }

  handleComplete(sessionId: string): void {
    const session = this.findSession(sessionId);
    const inForeground = this.isInForeground();
    const obstacle = this.whyCompletionIsNotTold(session, inForeground);
    if (obstacle) {
      console.debug(`[DesktopNotification] skipped completed session ${sessionId} because ${obstacle}`);
      return;
    }
    // A task that ends in front of the user is not counted, and a repeat of it simply replaces its
    // notification through the same id.
    if (!inForeground) {
      if (this.pendingCompletions.has(sessionId)) {
        console.debug(`[DesktopNotification] ignored duplicate completed session notification for ${sessionId}`);
        return;
      }
      // Recorded whatever becomes of the notification, so the tray still counts a task that the
      // system failed to show.
      this.pendingCompletions.set(sessionId, Date.now());
      console.log(
        `[DesktopNotification] recorded completed session notification for ${sessionId}; pending count ${this.pendingCompletions.size}`,
      );
      this.refreshAttention();
    }
    void this.shown.show({
      id: COMPLETION + sessionId,
      title: session?.title.trim() || t('taskCompletionNotificationTitle'),
      body: t('taskCompletionNotificationBody'),
      icon: this.deps.icon,
      onClick: () => {
        console.log(`[DesktopNotification] system notification clicked for session ${sessionId}`);
        this.deps.openSession(sessionId);
      },
    });
  }

  handlePermissionRequest(sessionId: string, { requestId, toolName }: { requestId: string; toolName: string }): void {
    // Without an id no answer could ever be matched to the request.
    if (!requestId) return;
    const kind = classifyWaitingNotificationKind(toolName);
    const isQuestion = kind === WaitingNotificationKind.Question;
    const obstacle = this.whyRequestIsNotTold(sessionId, requestId, kind);
    if (obstacle) {
      console.debug(`[DesktopNotification] skipped ${kind} request ${requestId} because ${obstacle}`);
      return;
    }

    const entry: Waiting = { sessionId, kind, notificationId: `permission-${sessionId}-${requestId}` };
    // The same request may come again, even for another session and so with another notification
    // id. Overwriting the entry alone would leave the old notification on screen with nothing to
    // close it.
    this.removeWaiting(requestId);
    // Entered before the system is asked, so that an answer that comes in the meantime finds it.
    this.waiting.set(requestId, entry);
    const about = `for session ${sessionId}, request ${requestId}`;
    const notification = {
      id: entry.notificationId,
      title:
        this.findSession(sessionId)?.title.trim() ||
        t(isQuestion ? 'questionNotificationTitle' : 'permissionNotificationTitle'),
      body: isQuestion ? t('questionNotificationBody') : permissionBody(toolName.trim()),
      icon: this.deps.icon,
      persistent: process.platform !== 'win32',
      onClick: () => {
        console.log(`[DesktopNotification] ${kind} notification clicked ${about}`);
        // ShownNotifications has already forgotten the clicked notification, so there is nothing
        // left to close.
        this.waiting.delete(requestId);
        if (sessionId === SESSION_AGNOSTIC_PERMISSION_SESSION_ID) this.deps.focusMainWindow('waiting notification');
        else this.deps.openSession(sessionId);
      },
    };
    void this.shown.show(notification).then(isShown => {
      // Compares the entry itself, not just the id: if the request came again while the system was
      // busy, the late failure of the first must not remove the second.
      if (isShown) console.log(`[DesktopNotification] showed ${kind} notification ${about}`);
      else if (this.waiting.get(requestId) === entry) this.waiting.delete(requestId);
    });
  }

  /**
   * An answer closes the notification of its request. If the request is not waiting, the id is
   * remembered, and whyRequestIsNotTold uses it up should the request still arrive.
   */
  handlePermissionResolved(requestId: string): void {
    if (!requestId) return;
    const kind = this.waiting.get(requestId)?.kind;
    if (kind) {
      this.removeWaiting(requestId);
      console.log(`[DesktopNotification] closed ${kind} notification for resolved request ${requestId}`);
      return;
    }
    this.resolvedRequestIds.add(requestId);
    if (this.resolvedRequestIds.size <= MAX_RESOLVED_REQUEST_ID_REFERENCES) return;
    // A Set keeps the order of insertion, so its first element is the oldest: the 201st id pushes
    // out the first.
    const [oldest] = this.resolvedRequestIds;
    this.resolvedRequestIds.delete(oldest!);
  }

  handleSessionDeleted(sessionId: string): void {
    this.closeWaitingOfSession(sessionId, 'session deleted');
    this.removeCompletion(sessionId, 'removed completed session notification for deleted session');
    // One that was shown beside the focused window is not pending.
    this.shown.close(COMPLETION + sessionId);
  }

  setActiveSession(sessionId: string | null): void {
    this.activeSessionId = sessionId;
    if (sessionId) this.closeWaitingOfSession(sessionId, 'session viewed');
  }

  markSessionViewed(sessionId: string): void {
    this.removeCompletion(sessionId, 'cleared completed session notification for');
  }

  /**
   * A focused window counts as a look at all finished tasks, but only at the requests of the
   * active session; those of other sessions still need an answer.
   */
  handleWindowFocused(): void {
    this.clearAllCompletions('main window focused');
    if (this.activeSessionId) this.closeWaitingOfSession(this.activeSessionId, 'window focused');
  }

  clearAllCompletions(reason: string): void {
    // The two collections can differ: a task told in the foreground is shown but not pending, and
    // one whose notification was clicked or pushed out is pending but not shown.
    const shown = this.shown.ids().filter(id => id.startsWith(COMPLETION));
    const count = this.pendingCompletions.size;
    if (!count && !shown.length) return;
    this.pendingCompletions.clear();
    for (const id of shown) this.shown.close(id);
    console.log(`[DesktopNotification] cleared ${count} completed session notifications after ${reason}`);
    this.refreshAttention();
  }

  closeWaitingNotifications(kind: WaitingNotificationKind, reason: string): void {
    const count = this.removeWaitingWhere(entry => entry.kind === kind);
    if (count) console.log(`[DesktopNotification] closed ${count} ${kind} notifications after ${reason}`);
  }

  /**
   * Returns the reason for the log, or undefined if the user is to be told.
   */
  private whyCompletionIsNotTold(session: SessionForNotification | null, inForeground: boolean): string | undefined {
    const mode = this.deps.getSettings().taskCompletionNotificationMode;
    if (mode === TaskCompletionNotificationMode.Off) return 'completion notifications are off';
    if (inForeground && mode === TaskCompletionNotificationMode.Unfocused) return 'the app is foreground';
    if (session?.isHelper) return 'it works for another session';
  }

  private whyRequestIsNotTold(sessionId: string, requestId: string, kind: WaitingNotificationKind): string | undefined {
    // Tests and forgets in one step, so an early answer silences one request only. It comes before
    // the settings, or the id would stay behind while notifications are off.
    if (this.resolvedRequestIds.delete(requestId)) return 'it was already resolved';
    const { questionNotificationsEnabled, permissionNotificationsEnabled } = this.deps.getSettings();
    const isOn =
      kind === WaitingNotificationKind.Question ? questionNotificationsEnabled : permissionNotificationsEnabled;
    if (!isOn) return `${kind} notifications are disabled`;
    if (this.isViewed(sessionId)) return `session ${sessionId} is being viewed`;
  }

  private closeWaitingOfSession(sessionId: string, reason: string): void {
    const count = this.removeWaitingWhere(entry => entry.sessionId === sessionId);
    if (!count) return;
    console.log(`[DesktopNotification] closed ${count} waiting notifications for session ${sessionId} after ${reason}`);
  }

  private removeWaitingWhere(matches: (entry: Waiting) => boolean): number {
    // Collected before anything is removed, so the count returned is that of the entries that
    // matched at the start.
    const found = [...this.waiting].filter(([, entry]) => matches(entry));
    for (const [requestId] of found) this.removeWaiting(requestId);
    return found.length;
  }

  private removeWaiting(requestId: string): void {
    const entry = this.waiting.get(requestId);
    if (!entry) return;
    this.waiting.delete(requestId);
    this.shown.close(entry.notificationId);
  }

  private removeCompletion(sessionId: string, done: string): void {
    if (!this.pendingCompletions.delete(sessionId)) return;
    this.shown.close(COMPLETION + sessionId);
    console.log(`[DesktopNotification] ${done} ${sessionId}; pending count ${this.pendingCompletions.size}`);
    this.refreshAttention();
  }

  private refreshAttention(): void {
    const count = this.pendingCompletions.size;
    this.deps.showCount(count);
    // The latest task is looked up on the click, not now.
    this.deps.updateTrayReminder({ count, onClick: () => this.openLatestCompletion() });
  }

  private openLatestCompletion(): void {
    // Newest first: of times 1000 and 2000, the second wins. With equal times the one recorded
    // earlier comes first, as the sort is stable.
    const [latest] = [...this.pendingCompletions].sort(([, one], [, other]) => other - one);
    if (latest) this.deps.openSession(latest[0]);
  }

  private isInForeground(): boolean {
    const window = this.deps.getWindow();
    return !!window?.visible && !window.minimised && window.focused;
  }

  private isViewed(sessionId: string): boolean {
    if (!this.activeSessionId || !this.isInForeground()) return false;
    // A request without a session counts as viewed as soon as some session is active in the
    // foreground.
    return sessionId === SESSION_AGNOSTIC_PERMISSION_SESSION_ID || sessionId === this.activeSessionId;
  }

  /**
   * A failed lookup must not cost the user the notification: null leads to the general title, and
   * the session is not taken for a helper.
   */
  private findSession(sessionId: string): SessionForNotification | null {
    if (sessionId === SESSION_AGNOSTIC_PERMISSION_SESSION_ID) return null;
    try {
      return this.deps.findSession(sessionId);
    } catch (error) {
      console.warn(`[DesktopNotification] failed to resolve title for session ${sessionId}:`, error);
      return null;
    }
  }
}

const permissionBody = (toolName: string) =>
  toolName ? t('permissionNotificationBody', { toolName }) : t('permissionNotificationBodyGeneric');
