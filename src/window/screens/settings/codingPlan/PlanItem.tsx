/*
 * Draws one coding plan with its usage rows and its keys, and lets the user choose a key. The
 * usage figures pass through the helpers of format, which put a placeholder where a number is
 * unknown. A choice travels up through onConfigure, and the two token ids that come down decide
 * how each key row looks. Keys that belong to no plan use the same list, which is why it is
 * exported by itself.
 */
import type { CodingPlan, CodingPlanKey, CodingPlanUsage } from '@shared/codingPlanAccount/records';
import { t } from '@window/services/i18n';
import { Button, Spinner } from '@window/widgets';
import { Check, KeyRound } from 'lucide-react';
import { describeQuota, describeUsage, formatCount, formatMoment } from './format';

export interface KeyChoice {
  /**
   * Missing when no key is in use. No row is marked then, since the id of a row is compared with
   * undefined.
   */
  configuredTokenId?: number;
  /**
   * Set only while a key is being set up.
   */
  configuringTokenId?: number;
  onConfigure(tokenId: number, planName: string): void;
}

/**
 * The box around the usage rows hides itself when it has no children, so a plan with neither quota
 * nor windows leaves no gap.
 */
export function PlanItem({ plan, ...choice }: KeyChoice & { plan: CodingPlan }) {
  const { planName, expiresAt, calls, quota, windows, keys } = plan;
  return (
    <li className="flex flex-col gap-4 rounded-lg border px-4 py-3.5">
      <div className="flex flex-wrap items-baseline gap-x-3 gap-y-1">
        <h4 className="font-semibold">{planName}</h4>
        <span className="flex-1 text-small text-text-muted">
          {t('codingPlanExpiresAt')} {formatMoment(expiresAt)}
        </span>
        <span className="rounded-full bg-surface-hover px-2.5 py-0.5 text-small">
          {t('codingPlanCalls')} {formatCount(calls)}
        </span>
      </div>
      <div className="flex flex-col gap-3 empty:hidden">
        {quota && (
          <Usage
            label={t('codingPlanTotalQuota')}
            // The rows below show what is used.
            hint={Number.isFinite(quota.remaining) ? t('codingPlanQuotaLeft') : undefined}
            summary={describeQuota(quota)}
            percent={quota.usedPercent}
          />
        )}
        <WindowUsageRow label={t('codingPlanFiveHourWindow')} usage={windows?.fiveHour} />
        <WindowUsageRow label={t('codingPlanWeeklyWindow')} usage={windows?.weekly} />
        <WindowUsageRow label={t('codingPlanMonthlyWindow')} usage={windows?.monthly} />
      </div>
      {keys.length > 0 ? (
        <PlanKeys keys={keys} planName={planName} {...choice} />
      ) : (
        <p className="text-text-muted">{t('codingPlanNoKeys')}</p>
      )}
    </li>
  );
}

export function PlanKeys({ keys, ...rest }: KeyChoice & { keys: CodingPlanKey[]; planName: string }) {
  return (
    <ul className="divide-y border-t">
      {keys.map(key => (
        <PlanKeyRow key={key.tokenId} planKey={key} {...rest} />
      ))}
    </ul>
  );
}

interface PlanKeyRowProps extends KeyChoice {
  /**
   * Goes back with the token id, because the message after a successful choice names the plan. For
   * keys without a plan it is the heading of their section.
   */
  planName: string;
  planKey: CodingPlanKey;
}

function PlanKeyRow({ planName, planKey, configuredTokenId, configuringTokenId, onConfigure }: PlanKeyRowProps) {
  const { tokenId, name, keyMasked } = planKey;
  // If a key is in use and being set up at once, the second state wins in the text and the icon.
  // Either state makes a click do nothing, which the handler must check itself, because
  // aria-disabled does not stop clicks. The label with the key's name is set only while the key
  // can be chosen; otherwise the visible text is read out.
  const isConfigured = tokenId === configuredTokenId;
  const isConfiguring = tokenId === configuringTokenId;
  return (
    <li className="flex items-center gap-3 py-2.5 last:pb-0">
      <KeyRound size={16} className="shrink-0 text-text-secondary" />
      <div className="min-w-0 flex-1">
        <div className="truncate">{name}</div>
        <div className="truncate font-mono text-small text-text-muted">{keyMasked}</div>
      </div>
      {/* Never disabled: the focus would be lost with it. */}
      <Button
        look={isConfigured ? 'quiet' : 'plain'}
        aria-disabled={isConfigured || isConfiguring}
        aria-label={isConfigured || isConfiguring ? undefined : t('codingPlanConfigureNamed', { name })}
        icon={(isConfiguring && <Spinner />) || (isConfigured && <Check size={15} />)}
        onClick={() => !isConfigured && !isConfiguring && onConfigure(tokenId, planName)}
      >
        {t(
          (isConfiguring && 'codingPlanConfiguring') ||
            (isConfigured && 'codingPlanConfigured') ||
            'codingPlanConfigure',
        )}
      </Button>
    </li>
  );
}

function WindowUsageRow({ label, usage }: { label: string; usage?: CodingPlanUsage }) {
  // Returning null, not an empty element, matters to the box in PlanItem, which is hidden only
  // when nothing is inside.
  if (!usage) return null;
  const { resetAt, usedPercent } = usage;
  // The check comes first because formatMoment turns a missing moment into the text for a plan
  // without an end, which would be wrong for a reset.
  const reset = resetAt && `${t('codingPlanResetsAt')} ${formatMoment(resetAt)}`;
  return <Usage label={label} hint={reset} summary={describeUsage(usage)} percent={usedPercent} />;
}

interface UsageProps {
  label: string;
  hint?: string;
  summary: string;
  /**
   * Expected on a scale from 0 to 100; without it the row has its text but no bar.
   */
  percent?: number;
}

function Usage({ label, hint, summary, percent }: UsageProps) {
  return (
    <div className="flex flex-col gap-1.5">
      <div className="flex flex-wrap items-baseline gap-x-3">
        <span className="text-text-secondary">{label}</span>
        <span className="flex-1 text-small text-text-muted">{hint}</span>
        <span className="tabular-nums">{summary}</span>
      </div>
      <UsageBar percent={percent} />
    </div>
  );
}

/** Repeats for the eye what the text above it says. */
function UsageBar({ percent }: { percent?: number }) {
  // A missing or NaN percentage draws no bar, while a real 0 draws an empty one. Finite values are
  // clamped to the track, so 130 becomes 100% and -5 becomes 0%.
  if (!Number.isFinite(percent)) return null;
  return (
    <div className="h-1.5 overflow-hidden rounded-full bg-surface-hover">
      <div className="h-full rounded-full bg-primary" style={{ width: `${Math.min(100, Math.max(0, percent!))}%` }} />
    </div>
  );
}
