/*
 * Offers the ways of adding a skill in one menu behind a button. It keeps no state: the owner says
 * whether an addition is running, and a choice goes straight to one of the owner's callbacks.
 * While one runs, the three import items are disabled, but creating by chat stays possible.
 */
import { t } from '@window/services/i18n';
import { Button, Menu, MenuItem, MenuSeparator, Spinner } from '@window/widgets';
import { FileArchive, FolderOpen, Link, MessageSquare, Plus } from 'lucide-react';

/** With it the agent writes skills. */

interface AddSkillMenuProps {
  isAdding: boolean;
  /**
   * Called on opening only. The menu reports closing through the same handler, and that is
   * filtered out.
   */
  onOpen(): void;
  onUploadZip(): void;
  onUploadFolder(): void;
  onImportLink(): void;
  onCreateByChat(): void;
}

export function AddSkillMenu({ isAdding, onOpen, ...ways }: AddSkillMenuProps) {
  return (
    <Menu
      align="end"
      label={t('skillAdd')}
      onOpenChange={isOpen => isOpen && onOpen()}
      trigger={
        <Button look="primary" icon={isAdding ? <Spinner /> : <Plus size={15} />}>
          {t(isAdding ? 'skillAdding' : 'skillAdd')}
        </Button>
      }
    >
      <MenuItem icon={<FolderOpen size={16} />} disabled={isAdding} onSelect={ways.onUploadFolder}>
        {t('uploadSkillFolder')}
      </MenuItem>
      <MenuItem icon={<FileArchive size={16} />} disabled={isAdding} onSelect={ways.onUploadZip}>
        {t('uploadSkillZip')}
      </MenuItem>
      <MenuItem icon={<Link size={16} />} disabled={isAdding} onSelect={ways.onImportLink}>
        {t('importSkillLink')}
      </MenuItem>
      <MenuSeparator />
      <MenuItem icon={<MessageSquare size={16} />} onSelect={ways.onCreateByChat}>
        {t('skillCreateByChat')}
      </MenuItem>
    </Menu>
  );
}
