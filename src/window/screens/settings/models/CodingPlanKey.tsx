import { t } from '@window/services/i18n';
import { Button } from '@window/widgets';
import { CircleCheck } from 'lucide-react';
import type { ReactNode } from 'react';
import { useSettingsDialog } from '../page';

interface CodingPlanKeyProps {
  hasKey: boolean;
  /** Says why the provider can't be enabled yet. */
  requirement?: ReactNode;
  buttonId: string;
}

/** Stands in place of key and address, which come from the user's coding plan. */
export function CodingPlanKey({ hasKey, requirement, buttonId }: CodingPlanKeyProps) {
  const { openPage } = useSettingsDialog();
  return (
    <div className="flex flex-col items-start gap-4">
      {hasKey ? (
        <p className="flex items-center gap-2">
          <CircleCheck size={16} className="shrink-0 text-success" />
          {t('codingPlanKeyInUse')}
        </p>
      ) : (
        <p className="text-text-secondary">{t('codingPlanNeedsKey')}</p>
      )}
      <Button id={buttonId} look={hasKey ? 'plain' : 'primary'} onClick={() => openPage('codingPlan')}>
        {t(hasKey ? 'codingPlanManage' : 'codingPlanChooseKey')}
      </Button>
      {requirement && <p className="text-small text-danger">{requirement}</p>}
    </div>
  );
}
