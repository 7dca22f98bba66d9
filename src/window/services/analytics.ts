/** A user action with flat fields. It must never contain the user's texts or secrets. */
export interface AnalyticsEvent {
  action: `vudizizad_${string}`;
  [field: string]: string | number | boolean | undefined;
}

/** Callers need not wait and never see a failure. There is no analytics service yet, so nothing is sent. */
export function reportAnalytics(_event: AnalyticsEvent): void {}
