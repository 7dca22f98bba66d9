/*
 * Shows a single permission request and sends back the user's decision. The request is first
 * sorted into one of three dialogs: an approval, a question answered by two buttons, or a question
 * with a list of options. Each dialog rates the danger, fills the shared panel, and hands it the
 * same handlers that its buttons use, so keys and clicks lead to the same response. Answers travel
 * as an object keyed by the question's text. A hidden dialog draws nothing but stays mounted.
 */
import { t } from '@window/services/i18n';
import { Button } from '@window/widgets';
import { useMemo, useState } from 'react';
import { ApprovalDetails, CodeBlock, DangerNote } from './ApprovalDetails';
import { allow, DENY, type RequestDialogProps } from './dialogs';
import { KeyHint } from './KeyHint';
import { OptionList } from './OptionList';
import { QuestionText, Unreadable } from './QuestionText';
import { RequestPanel } from './RequestPanel';
import { type Answers, isAnswered, toggleMember } from './rules/answers';
import { isConfirmation, resolveConfirmModeButtons } from './rules/confirmMode';
import { assessDanger, commandOf } from './rules/danger';
import { isQuestionRequest, type PermissionQuestion, readQuestions } from './rules/questions';

/** Approvals, and questions that come alone. */
export function CoworkPermissionModal(props: RequestDialogProps) {
  // Parsed once per request, which also keeps the question objects identical between renders for
  // the memos further down that depend on them.
  const questions = useMemo(() => readQuestions(props.permission), [props.permission]);
  if (!isQuestionRequest(props.permission)) return <Approval {...props} />;
  if (isConfirmation(questions)) return <Confirmation {...props} question={questions[0]!} />;
  // The list may be empty when nothing could be read from the request. The question is then
  // undefined, and the dialog shows a notice that can only be declined or minimised.
  return <Question {...props} question={questions[0]} />;
}

function Approval({ permission, onRespond, onMinimize, hidden, taskTitle }: RequestDialogProps) {
  const danger = useMemo(() => assessDanger(permission), [permission]);
  // This return has to stay below the hooks, since React needs the same hooks in the same order on
  // each render.
  if (hidden) return null;
  const handleApprove = () => onRespond(allow(permission));
  const isCommand = permission.toolName === 'Bash';
  return (
    <RequestPanel
      title={isCommand ? t('requestApproveCommand') : t('requestApproveTool', { tool: permission.toolName })}
      taskTitle={taskTitle}
      onMinimize={onMinimize}
      onApprove={handleApprove}
      actions={
        <>
          <Button onClick={() => onRespond(DENY)}>{t('requestDeny')}</Button>
          <Button look={danger.level === 'destructive' ? 'danger' : 'primary'} onClick={handleApprove}>
            {t('requestAllow')}
          </Button>
        </>
      }
    >
      {isCommand && <DangerNote danger={danger} />}
      <ApprovalDetails permission={permission} />
    </RequestPanel>
  );
}

/** Both buttons answer the question. To leave it open, the user minimises it. */
function Confirmation({
  permission,
  onRespond,
  onMinimize,
  hidden,
  taskTitle,
  question,
}: RequestDialogProps & { question: PermissionQuestion }) {
  // The question is passed along with the request, so its content can count towards the rating,
  // unlike in the other two dialogs.
  const danger = useMemo(() => assessDanger(permission, question), [permission, question]);
  const { primary, secondary } = resolveConfirmModeButtons(question);
  if (hidden) return null;
  // The label of the pressed button is the answer, stored under the question's full text.
  const handleConfirmModeSelect = (label: string) => onRespond(allow(permission, { [question.question]: label }));
  const inOrder = [secondary, primary]; // as the buttons stand
  // Numbers start at 1 and follow the order on screen: 1 is the secondary button, 2 the primary.
  // Any higher number finds no option and is ignored.
  const choose = (number: number) => {
    const option = inOrder[number - 1];
    if (option) handleConfirmModeSelect(option.label);
  };
  const command = commandOf(permission);
  // Buttons have room for labels only, so descriptions are listed in the body, and the list is
  // left out if neither option has one.
  const described = inOrder.filter(({ description }) => description);
  return (
    <RequestPanel
      title={t('requestQuestion')}
      taskTitle={taskTitle}
      onMinimize={onMinimize}
      note={t(command ? 'requestTimeoutCommand' : 'requestTimeout')}
      onApprove={() => handleConfirmModeSelect(primary.label)}
      onChooseNumber={choose}
      actions={inOrder.map((option, index) => (
        <Button
          // biome-ignore lint/suspicious/noArrayIndexKey: labels may repeat, places do not change
          key={index}
          look={option !== primary ? 'plain' : danger.level === 'destructive' ? 'danger' : 'primary'}
          className="h-auto! min-h-8 max-w-full py-1 text-left whitespace-normal! wrap-anywhere"
          onClick={() => handleConfirmModeSelect(option.label)}
        >
          {option.label}
          <KeyHint number={index + 1} className="-mr-1.5 opacity-70" />
        </Button>
      ))}
    >
      {danger.level !== 'safe' && <DangerNote danger={danger} />}
      <QuestionText question={question} />
      {command && <CodeBlock label={t('coworkToolInput')} text={command} />}
      {described.length > 0 && (
        <dl className="text-small text-text-secondary">
          {described.map(({ label, description }) => (
            <div key={label} className="mt-1 wrap-anywhere">
              <dt className="inline font-medium">{label}</dt>
              <dd className="inline before:content-['_–_']">{description}</dd>
            </div>
          ))}
        </dl>
      )}
    </RequestPanel>
  );
}

/**
 * Keeps the choice in local state until it is sent. Since hiding does not unmount the component, a
 * choice made before minimising is still there afterwards.
 */
function Question({
  permission,
  onRespond,
  onMinimize,
  hidden,
  taskTitle,
  question,
}: RequestDialogProps & { question?: PermissionQuestion }) {
  const [answers, setAnswers] = useState<Answers>({});
  const danger = useMemo(() => assessDanger(permission), [permission]);
  if (hidden) return null;
  const isComplete = !!question && isAnswered(question, answers);
  const command = commandOf(permission);

  // Replaces the whole object, which is enough because this dialog has one question. With
  // multiSelect a second click on a label takes it out again; otherwise the new label replaces the
  // old one.
  const handleSelectOption = ({ question, multiSelect }: PermissionQuestion, label: string) =>
    setAnswers({ [question]: multiSelect ? toggleMember(answers[question], label) : label });
  const handleApprove = () => {
    // The panel can call this handler without going through the disabled button, so completeness
    // is checked here as well.
    if (isComplete) onRespond(allow(permission, answers));
  };
  const choose = (number: number) => {
    // Key 1 means index 0. A number beyond the options, or a request without a readable question,
    // gives undefined and does nothing.
    const option = question?.options[number - 1];
    if (option) handleSelectOption(question!, option.label);
  };

  return (
    <RequestPanel
      title={t('requestQuestion')}
      taskTitle={taskTitle}
      note={t(command ? 'requestTimeoutCommand' : 'requestTimeout')}
      onMinimize={onMinimize}
      onApprove={handleApprove}
      hasChoice={isComplete}
      onChooseNumber={choose}
      actions={
        <>
          <Button look="quiet" onClick={() => onRespond(DENY)}>
            {t('requestDecline')}
          </Button>
          <Button look="primary" disabled={!isComplete} onClick={handleApprove}>
            {t('requestAnswer')}
          </Button>
        </>
      }
    >
      {danger.level !== 'safe' && <DangerNote danger={danger} />}
      {question ? <QuestionText question={question} /> : <Unreadable />}
      {command && <CodeBlock label={t('coworkToolInput')} text={command} />}
      {question && (
        <OptionList question={question} answers={answers} onSelect={label => handleSelectOption(question, label)} />
      )}
    </RequestPanel>
  );
}
