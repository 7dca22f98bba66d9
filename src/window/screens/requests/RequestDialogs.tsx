import { coworkService } from '@window/services/cowork';
import { useAppSelector } from '@window/state/store';
import { Button, Dialog } from '@window/widgets';

/** What the agent waits for, one request at a time. */
export function RequestDialogs() {
  const request = useAppSelector(({ cowork }) => cowork.pendingPermissions[0]);
  if (!request) return null;
  const { requestId, toolInput } = request;
  const respond = (behavior: 'allow' | 'deny') =>
    coworkService.respondToPermission(requestId, { behavior, updatedInput: toolInput });
  return (
    <Dialog
      key={requestId}
      title={request.toolName}
      onClose={() => {}}
      actions={
        <>
          <Button onClick={() => respond('deny')}>Deny</Button>
          <Button look="primary" onClick={() => respond('allow')}>
            Allow
          </Button>
        </>
      }
    >
      <pre className="whitespace-pre-wrap">{JSON.stringify(toolInput, null, 2)}</pre>
    </Dialog>
  );
}
