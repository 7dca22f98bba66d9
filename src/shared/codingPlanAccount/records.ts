import type { CodingPlanAccountErrorCode } from './constants';

export interface CodingPlanAccount {
  id: string;
  email: string;
  name: string;
}

/** A key as the window knows it: never the whole one. */
export interface CodingPlanKey {
  tokenId: number;
  name: string;
  keyMasked: string;
  boundAt?: unknown;
}

/** What was used in a stretch of time. Services leave out what they don't count. */
export interface CodingPlanUsage {
  used?: number;
  limit?: number;
  usedPercent?: number;
  resetAt?: string;
}

export interface CodingPlan {
  planName: string;
  expiresAt?: string | null;
  calls?: number;
  quota?: { granted?: number; remaining?: number; usedPercent?: number };
  windows?: { fiveHour?: CodingPlanUsage; weekly?: CodingPlanUsage; monthly?: CodingPlanUsage };
  keys: CodingPlanKey[];
}

export interface CodingPlanOverview {
  plans: CodingPlan[];
  /** Keys that belong to no plan. */
  unboundKeys: CodingPlanKey[];
}

/** Both null if nobody is signed in. */
export interface CodingPlanSnapshot {
  account: CodingPlanAccount | null;
  overview: CodingPlanOverview | null;
}

export interface CodingPlanModel {
  id: string;
  name: string;
  contextWindow?: number;
}

export interface CodingPlanConfiguration {
  /** Entry of the secure credential store that holds the key. */
  credentialRef: string;
  models: CodingPlanModel[];
  tokenId: number;
}

export type CodingPlanAccountResult<Data> =
  { success: true; data: Data } | { success: false; errorCode: CodingPlanAccountErrorCode; message?: string };
