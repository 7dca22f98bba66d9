/*
 * Renders what a permission request asks for, along with the coloured note that rates its danger.
 * The request's tool name and input decide the form: a shell command with its folder, a plug-in's
 * own title and description, or the raw input as JSON. The note and the code block are also used
 * directly by the dialogs, which pass in their own assessment or text.
 */
import type { CoworkPendingPermission } from '@shared/cowork/records';
import { t } from '@window/services/i18n';
import { classNames } from '@window/widgets';
import { Folder, ShieldCheck, TriangleAlert } from 'lucide-react';
import { renderTextWithLinks } from './richText';
import { commandOf, type DangerAssessment, type DangerLevel } from './rules/danger';

/**
 * Keyed by danger level, so a new level needs an entry here. The text values are translation keys,
 * not words to show. Caution and destructive share an icon and differ in colour and wording.
 */
const LEVELS = {
  safe: { text: 'dangerSafe', look: 'bg-success/10 text-success', Icon: ShieldCheck },
  caution: { text: 'dangerCaution', look: 'bg-warning/12 text-warning', Icon: TriangleAlert },
  destructive: { text: 'dangerDestructive', look: 'bg-danger/10 text-danger', Icon: TriangleAlert },
} as const;

/** Severities that plug-ins use. Other words are ignored. */
const SEVERITIES: Record<string, DangerLevel | undefined> = {
  critical: 'destructive',
  high: 'destructive',
  warning: 'caution',
  medium: 'caution',
};

/**
 * The reason is optional. Without one, the filter drops the empty part and the level's text stands
 * alone, with no separator after it.
 */
export function DangerNote({ danger: { level, reasonKey } }: { danger: DangerAssessment }) {
  const { text, look, Icon } = LEVELS[level];
  return (
    <p className={classNames('flex items-center gap-2 rounded-lg px-3 py-2 font-medium', look)}>
      <Icon size={16} aria-hidden="true" className="shrink-0" />
      {[t(text), reasonKey && t(reasonKey)].filter(Boolean).join(' · ')}
    </p>
  );
}

/** Never shortened: the user has to see everything that they approve. */
export function CodeBlock({ label, text }: { label?: string; text: string }) {
  // Long text scrolls inside a limited height and breaks at any character, so a long command
  // without spaces still can be read to its end.
  return (
    <figure>
      {label && <figcaption className="mb-1 text-small text-text-muted">{label}</figcaption>}
      <pre className="max-h-60 overflow-y-auto rounded-lg border bg-surface px-3 py-2 font-mono text-code whitespace-pre-wrap wrap-anywhere">
        {text}
      </pre>
    </figure>
  );
}

/** What is asked for, by whatever the request says of it. */
export function ApprovalDetails({ permission }: { permission: CoworkPendingPermission }) {
  const { toolName, toolInput } = permission;
  if (toolName === 'Bash') {
    return (
      <>
        <CodeBlock text={commandOf(permission)} />
        {typeof toolInput?.cwd === 'string' && (
          <p className="flex items-center gap-2 text-small text-text-secondary">
            <Folder size={14} aria-label={t('requestFolder')} className="shrink-0" />
            <span className="wrap-anywhere">{toolInput.cwd}</span>
          </p>
        )}
      </>
    );
  }
  // The input's fields are not typed, so each one is checked before use, and a title or
  // description that is not a string is left out.
  if (toolInput?.approvalKind === 'plugin') {
    const { title, description, severity } = toolInput;
    // 'HIGH' becomes 'high' and gives the destructive note. A missing severity turns into the word
    // 'undefined', which has no entry, so no note appears.
    const level = SEVERITIES[String(severity).toLowerCase()];
    return (
      <>
        {level && <DangerNote danger={{ level }} />}
        <div className="wrap-anywhere">
          {typeof title === 'string' && <p className="font-medium">{title}</p>}
          {typeof description === 'string' && (
            <p className="mt-1 whitespace-pre-wrap text-text-secondary">{renderTextWithLinks(description)}</p>
          )}
        </div>
      </>
    );
  }
  // Any other tool has no known layout, so its whole input is printed, indented by two spaces.
  return <CodeBlock label={t('requestToolDetails')} text={JSON.stringify(toolInput, null, 2)} />;
}
