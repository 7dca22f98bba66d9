/*
 * Leads the user through several questions and sends all answers together at the end. One state
 * object holds the current step, the chosen options and the typed texts, and the functions from
 * the wizard rules compute its next value. Choosing an option in a single-choice step starts a
 * short timer that moves on by itself, so whatever changes the step by hand clears that timer
 * first. Submitting with a question still open leads to that question instead of sending.
 */
import { hasText } from '@shared/cowork/text';
import { t } from '@window/services/i18n';
import { Button, TextInput } from '@window/widgets';
import { useEffect, useMemo, useRef, useState } from 'react';
import { allow, DENY, type RequestDialogProps } from './dialogs';
import { OptionList } from './OptionList';
import { QuestionText, Unreadable } from './QuestionText';
import { RequestPanel } from './RequestPanel';
import { readQuestions } from './rules/questions';
import { collectAnswers, FIRST_STEP, isStepDone, selectOption, skipStep, typeOther } from './rules/wizard';

/** Long enough to see what was chosen. */
const AUTO_ADVANCE_DELAY_MS = 220;

/** Several questions, one after the other. */
export function CoworkQuestionWizard({
  permission,
  onRespond,
  onMinimize,
  hidden,
  taskTitle,
  typedAnswer,
}: RequestDialogProps) {
  // A step has room for the question alone.
  const questions = useMemo(
    () => readQuestions(permission).map(({ title: _title, subtitle: _subtitle, ...question }) => question),
    [permission],
  );
  const [state, setState] = useState(FIRST_STEP);
  const pendingAdvance = useRef<ReturnType<typeof setTimeout>>(undefined);
  // Clears a timer that is still running when the dialog is removed, so it cannot fire for a
  // request that is gone.
  useEffect(() => () => clearTimeout(pendingAdvance.current), []);

  const question = questions[state.step];
  // With no readable questions this is 0 >= -1, so the dialog counts as being on its last step and
  // offers the disabled answer button instead of Next.
  const isLast = state.step >= questions.length - 1;
  // The first step without an answer or a skip, or -1 when none is left.
  const openStep = questions.findIndex((each, step) => !isStepDone(state, each, step));

  // Clearing the timer keeps a quick Next after a choice from advancing twice. The updater form
  // matters because the timer calls this from an older render. The step stays in range: with three
  // questions, 2 + 1 is held at 2.
  const moveBy = (steps: number) => {
    clearTimeout(pendingAdvance.current);
    setState(now => ({ ...now, step: Math.max(0, Math.min(now.step + steps, questions.length - 1)) }));
  };
  const handleSelectOption = (label: string) => {
    if (!question) return;
    setState(selectOption(state, question, label));
    // Several options may follow in a multiple-choice step, so it waits for the user to go on.
    if (question.multiSelect) return;
    clearTimeout(pendingAdvance.current);
    // A second choice within the delay restarts it, so the dialog moves one step and not two.
    pendingAdvance.current = setTimeout(() => moveBy(1), AUTO_ADVANCE_DELAY_MS);
  };
  const handleOtherInputChange = (text: string) => {
    if (!question) return;
    const next = typeOther(state, question, text);
    setState(next);
    // Shares the typed text with the dialog's owner through a ref, which causes no render there.
    // Texts of all steps are joined by an empty line, and blank ones are dropped.
    typedAnswer.current = Object.values(next.otherInputs).filter(hasText).join('\n\n');
  };
  const handleSkip = () => {
    clearTimeout(pendingAdvance.current);
    if (question) setState(skipStep(state, question, questions.length));
  };
  const handleNext = () => moveBy(1);
  /** Sends the answers, or goes to the first question that has none. */
  const handleSubmit = () => {
    // The difference may be negative: from step 3 with step 1 open, it moves by -2. If the current
    // step is the open one, it moves by 0 and stays.
    if (openStep >= 0) moveBy(openStep - state.step);
    else if (question) onRespond(allow(permission, collectAnswers(state, questions)));
  };

  const goOn = isLast ? handleSubmit : handleNext;

  if (hidden) return null;
  return (
    <RequestPanel
      title={t('requestQuestions')}
      taskTitle={taskTitle}
      status={questions.length > 1 && t('requestStep', { step: state.step + 1, count: questions.length })}
      note={t('requestTimeout')}
      onMinimize={onMinimize}
      onApprove={goOn}
      hasChoice={!!question && isStepDone(state, question, state.step)}
      onChooseNumber={number => {
        const option = question?.options[number - 1];
        if (option) handleSelectOption(option.label);
      }}
      actions={
        <>
          <Button look="quiet" className="mr-auto -ml-3.5" onClick={() => onRespond(DENY)}>
            {t('requestDecline')}
          </Button>
          {state.step > 0 && <Button onClick={() => moveBy(-1)}>{t('requestBack')}</Button>}
          {question && <Button onClick={handleSkip}>{t('requestSkip')}</Button>}
          {isLast ? (
            <Button look="primary" disabled={!question || openStep === state.step} onClick={handleSubmit}>
              {t('requestAnswer')}
            </Button>
          ) : (
            <Button look="primary" onClick={handleNext}>
              {t('requestNext')}
            </Button>
          )}
        </>
      }
    >
      {question ? (
        <>
          <QuestionText question={question} />
          <OptionList question={question} answers={state.answers} onSelect={handleSelectOption} />
          <TextInput
            key={state.step}
            aria-label={t('requestOtherAnswer')}
            placeholder={t('requestOtherAnswerHint')}
            value={state.otherInputs[state.step] ?? ''}
            onChange={event => handleOtherInputChange(event.target.value)}
            onKeyDown={event => {
              // Enter with Ctrl or Meta is left to other handlers. During composition, Enter
              // confirms the characters of an input method and must not leave the step.
              if (event.key !== 'Enter' || event.ctrlKey || event.metaKey || event.nativeEvent.isComposing) return;
              event.preventDefault();
              goOn();
            }}
          />
        </>
      ) : (
        <Unreadable />
      )}
    </RequestPanel>
  );
}
