/*
 * Draws one question: its title above, its header as a badge in front of the question itself, its
 * subtitle below. Absent or empty parts draw nothing. Links and muted text are read in the
 * question, stress in the subtitle, since each goes through its own renderer from richText.
 */
import { t } from '@window/services/i18n';
import { renderSubtitleWithHighlight, renderTextWithLinks } from './richText';
import type { PermissionQuestion } from './rules/questions';

/** Shown when the model's request contains no usable question. */
export const Unreadable = () => <p className="text-text-secondary">{t('requestUnreadable')}</p>;

export function QuestionText({ question }: { question: PermissionQuestion }) {
  const { header, title, subtitle } = question;
  return (
    <div className="wrap-anywhere">
      {title && <p className="text-small text-text-secondary">{title}</p>}
      <p className="font-medium whitespace-pre-wrap">
        {header && (
          <span className="mr-2 rounded-sm bg-surface-hover px-1.5 py-0.5 text-caption font-medium text-text-secondary uppercase">
            {header}
          </span>
        )}
        {renderTextWithLinks(question.question)}
      </p>
      {subtitle && <p className="mt-1 text-small text-text-secondary">{renderSubtitleWithHighlight(subtitle)}</p>}
    </div>
  );
}
