/** Times in these records are milliseconds since the epoch. */

export type * from './agent';
export type * from './attachments';
export type * from './memory';
export type * from './message';
export type * from './permission';
export type * from './session';
export type * from './settings';
export type * from './tempStorage';
export type * from './turn';
