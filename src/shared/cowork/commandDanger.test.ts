/*
 * Pins the danger level and reason that shell commands get, and checks that isDeleteCommand agrees
 * with them. Each row is graded on its own, with level and reason joined into one string.
 */
import { describe, expect, test } from 'vitest';
import { getCommandDangerLevel, isDeleteCommand } from './commandDanger';

describe('getCommandDangerLevel', () => {
  // Where several rules fit, one reason is given: a forced push followed by "rm -rf" is a
  // recursive delete. Some rows are near misses, such as "firmware.txt", which contains "rm" but
  // runs no such command.
  test.each([
    ['rm -rf build', 'destructive recursive-delete'],
    ['sudo rm -r /tmp/x', 'destructive recursive-delete'],
    ['RM -R X', 'destructive recursive-delete'],
    ['git push --force && rm -rf build', 'destructive recursive-delete'],
    ['rm -f -r dir', 'caution file-delete'],
    ['rmdir -r x', 'caution file-delete'],
    ['git push --force-with-lease', 'destructive git-force-push'],
    ['git push -f origin main', 'destructive git-force-push'],
    ['git push --follow-tags', 'caution git-push'],
    ['git push\necho -f', 'destructive git-force-push'],
    ['git push origin main\necho -f', 'caution git-push'],
    ['git reset --hard HEAD~1', 'destructive git-reset-hard'],
    ['git reset HEAD~1 --hard', 'safe '],
    ['dd if=/dev/zero of=disk.img', 'destructive disk-overwrite'],
    ['git add .', 'safe '],
    ['mkfs.ext4 /dev/sdb1', 'destructive disk-format'],
    ['git clean -fd; git push', 'caution file-delete'],
    ['find . -name x\n -delete', 'caution file-delete'],
    ['find . -name x -deleted', 'safe '],
    ['Remove-ItemProperty foo', 'safe '],
    [`osascript -e 'tell app "Finder" to delete x'`, 'caution file-delete'],
    ['cat firmware.txt', 'safe '],
    ['taskkill /F /IM x.exe', 'safe '],
    ['pkill node', 'caution process-kill'],
    ['chmod +x run.sh', 'caution permission-change'],
    ['', 'safe '],
  ])('%j is %s', (command, grade) => {
    const { level, reason } = getCommandDangerLevel(command);
    // A safe command has an empty reason, which is why its expected grade ends in a space.
    expect(`${level} ${reason}`).toBe(grade);
    // Other reasons, recursive-delete among them, leave isDeleteCommand unchecked.
    if (reason === 'file-delete') expect(isDeleteCommand(command)).toBe(true);
    if (level === 'safe') expect(isDeleteCommand(command)).toBe(false);
  });
});
