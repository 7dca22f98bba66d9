/*
 * Shows the findings of a skill's audit and asks whether to install it, install it disabled or
 * cancel. The findings are sorted once, worst first, and both the summary by area and the detailed
 * list rely on that order. It keeps no state: the decision goes to onDecide, and the owner reports
 * through isDeciding that it is being carried out.
 */
import { SkillInstallAction } from '@shared/skills/records';
import {
  SKILL_SECURITY_SEVERITIES,
  type SkillAuditReport,
  type SkillRiskLevel,
  type SkillSecurityDimension,
  type SkillSecurityFinding,
  type SkillSecuritySeverity,
} from '@shared/skills/security';
import { t } from '@window/services/i18n';
import type { TextKey } from '@window/texts';
import { Button, classNames, Dialog, Spinner } from '@window/widgets';

/**
 * The record must name every dimension, so a new one does not compile without a label.
 */
const DIMENSION_LABELS: Record<SkillSecurityDimension, TextKey> = {
  file_access: 'securityDimFileAccess',
  dangerous_command: 'securityDimDangerousCmd',
  network: 'securityDimNetwork',
  process: 'securityDimProcess',
  screen_input: 'securityDimScreenInput',
  payment: 'securityDimPayment',
  prompt_injection: 'securityDimPromptInjection',
  web_content: 'securityDimWebContent',
};

const SEVERITY_DOTS: Record<SkillSecuritySeverity, string> = {
  info: 'bg-text-muted',
  warning: 'bg-[#3b82f6]',
  danger: 'bg-[#eab308]',
  critical: 'bg-[#f97316]',
};

/**
 * Five levels share three texts: safe reads like low, and critical like high.
 */
const RISK_TEXTS: Record<SkillRiskLevel, TextKey> = {
  safe: 'skillReviewLow',
  low: 'skillReviewLow',
  medium: 'skillReviewMedium',
  high: 'skillReviewHigh',
  critical: 'skillReviewHigh',
};

interface SkillSecurityReportProps {
  report: SkillAuditReport;
  /**
   * Marks all three buttons as aria-disabled, but the spinner shows on the install button alone.
   */
  isDeciding: boolean;
  onDecide(action: SkillInstallAction): void;
}

/** Says what a skill could do to its user before it is installed. */
export function SkillSecurityReport({ report, isDeciding, onDecide }: SkillSecurityReportProps) {
  // Sorts a copy, so the report stays as it was. Findings of equal severity keep the order they
  // had there.
  const findings = report.findings.toSorted((a, b) => rank(b.severity) - rank(a.severity));
  // A set keeps the order of first appearance, so areas are ordered by their worst finding.
  // Critical network, danger payment and warning network give network, then payment.
  const areas = [...new Set(findings.map(({ dimension }) => dimension))];
  // Gives the three buttons the same lock and lets them differ only in the action.
  const decide = (action: SkillInstallAction) => ({
    'aria-disabled': isDeciding,
    onClick: () => onDecide(action),
  });
  // Closing the dialog counts as Cancel, so the owner gets an answer then too. The place of a
  // finding reads like "run.sh:12", or just "run.sh" if it has no line.
  return (
    <Dialog
      title={t('skillReviewTitle', { name: report.skillName })}
      role="alertdialog"
      keepsOpen
      onClose={() => onDecide(SkillInstallAction.Cancel)}
      className="w-[40rem]"
      actions={
        <>
          <Button data-autofocus {...decide(SkillInstallAction.Cancel)}>
            {t('cancel')}
          </Button>
          <Button {...decide(SkillInstallAction.InstallDisabled)}>{t('skillReviewInstallDisabled')}</Button>
          <Button look="danger" icon={isDeciding && <Spinner />} {...decide(SkillInstallAction.Install)}>
            {t('skillReviewInstall')}
          </Button>
        </>
      }
    >
      <p className="text-text-secondary">{t(RISK_TEXTS[report.riskLevel])}</p>
      <h3 className="mt-4 mb-2 font-medium">{t('skillReviewAreas')}</h3>
      <ul className="flex flex-col gap-3">
        {areas.map(area => (
          <Area key={area} dimension={area} findings={findings.filter(({ dimension }) => dimension === area)} />
        ))}
      </ul>
      <h3 className="mt-5 mb-2 font-medium">{t('skillReviewDetails')}</h3>
      <ul className="flex flex-col gap-2">
        {findings.map(finding => (
          <li key={`${finding.ruleId} ${finding.file} ${finding.line}`} className="rounded-lg border px-3 py-2">
            <p className="flex gap-2 text-small text-text-muted">
              <Dot severity={finding.severity} />
              <span className="min-w-0 wrap-anywhere">
                {[finding.file, finding.line].filter(Boolean).join(':')} · {explain(finding)}
              </span>
            </p>
            <code className="mt-1 block font-mono text-small whitespace-pre-wrap wrap-anywhere">
              {finding.matchedPattern}
            </code>
          </li>
        ))}
      </ul>
    </Dialog>
  );
}

/** Its worst finding comes first. */
function Area({ dimension, findings }: { dimension: SkillSecurityDimension; findings: SkillSecurityFinding[] }) {
  // The first finding always exists, since each area was taken from a finding, and filtering kept
  // the worst in front. Its severity colours the dot for the whole area. Equal explanations are
  // shown once, which also keeps the keys unique.
  return (
    <li className="flex gap-2.5">
      <Dot severity={findings[0]!.severity} />
      <div className="min-w-0">
        <p className="font-medium">{t(DIMENSION_LABELS[dimension])}</p>
        {[...new Set(findings.map(explain))].map(text => (
          <p key={text} className="text-text-secondary">
            {text}
          </p>
        ))}
      </div>
    </li>
  );
}

/**
 * Relies on the list running from mildest to worst. With a at index 1 and b at index 3 the sort
 * above gets 3 - 1 = 2, which puts b first.
 */
const rank = (severity: SkillSecuritySeverity) => SKILL_SECURITY_SEVERITIES.indexOf(severity);
/**
 * The description is used as a text key. The cast means the compiler does not check that such a
 * text exists.
 */
const explain = ({ description }: SkillSecurityFinding) => t(description as TextKey);

/**
 * Hidden from screen readers, since a coloured dot has no text to read out.
 */
const Dot = ({ severity }: { severity: SkillSecuritySeverity }) => (
  <span
    aria-hidden="true"
    className={classNames('mt-[0.45em] size-2 shrink-0 rounded-full', SEVERITY_DOTS[severity])}
  />
);
