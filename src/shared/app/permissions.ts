/*
 * Defines the states a system permission can be in and the channels for checking and requesting
 * access to the calendar.
 */
import type { ValueOf } from '../valueOf';

export const SystemPermissionStatus = {
  Authorized: 'authorized',
  NotDetermined: 'not-determined',
  NotSupported: 'not-supported',
} as const;
export type SystemPermissionStatus = ValueOf<typeof SystemPermissionStatus>;

export const PermissionIpcChannel = {
  CheckCalendar: 'permissions:checkCalendar',
  RequestCalendar: 'permissions:requestCalendar',
} as const;
