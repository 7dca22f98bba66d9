/** Something that the user did, with flat fields that tell how. Never a text of theirs, never a secret. */
export interface AnalyticsEvent {
  action: `vudizizad_${string}`;
  [field: string]: string | number | boolean | undefined;
}

/** Callers neither wait for it nor hear of failures. There is no service that takes events yet, so nothing is sent. */
export function reportAnalytics(_event: AnalyticsEvent): void {}
