/*
 * Keeps speech recognition figures for one local calendar day. Each reducer is told which day its
 * payload is about and drops figures of another day, so numbers from two days are never mixed. An
 * exhausted status ends when session figures arrive or when the state is refreshed for another
 * day.
 */
import { createSlice, type PayloadAction } from '@reduxjs/toolkit';

export const AsrQuotaStatus = { Available: 'available', Exhausted: 'exhausted' } as const;
export type AsrQuotaStatus = (typeof AsrQuotaStatus)[keyof typeof AsrQuotaStatus];

interface AsrQuotaFigures {
  usedSecondsToday: number;
  remainingSecondsToday: number;
  limitSecondsToday: number;
}

/** How much speech recognition the account has left today. */
export interface AsrQuotaState extends Partial<AsrQuotaFigures> {
  /** The local calendar day that the figures are of. */
  dayKey: string;
  status: AsrQuotaStatus;
  errorCode?: number;
}

const freshDay = (dayKey: string): AsrQuotaState => ({ dayKey, status: AsrQuotaStatus.Available });

/** The current local calendar day, as 2027-01-31. */
export function getLocalAsrQuotaDayKey(now = new Date()): string {
  // JavaScript counts months from 0, so January becomes 0 + 1 and is padded to 01.
  const twoDigits = (value: number) => String(value).padStart(2, '0');
  return `${now.getFullYear()}-${twoDigits(now.getMonth() + 1)}-${twoDigits(now.getDate())}`;
}

export const asrQuotaSlice = createSlice({
  name: 'asrQuota',
  initialState: freshDay(''),
  reducers: {
    updateAsrQuotaFromSession: (
      _,
      { payload }: PayloadAction<{ dayKey: string; data: AsrQuotaFigures }>,
    ): AsrQuotaState => ({ ...freshDay(payload.dayKey), ...payload.data }),
    // Figures of the same day stay beside the error. With a state of 2027-01-31 and a payload of
    // 2027-02-01 they are dropped, and only the day, error code and status remain.
    markAsrQuotaExhausted: (
      state,
      { payload }: PayloadAction<{ dayKey: string; errorCode: number }>,
    ): AsrQuotaState => ({
      ...(state.dayKey === payload.dayKey ? state : {}),
      ...payload,
      status: AsrQuotaStatus.Exhausted,
    }),
    ensureAsrQuotaFreshForDay: (state, { payload }: PayloadAction<string>): AsrQuotaState =>
      state.dayKey === payload ? state : freshDay(payload),
  },
});
