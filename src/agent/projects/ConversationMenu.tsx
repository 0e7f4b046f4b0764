/*
 * Offers the menu of the open conversation and a sheet that moves it into a project, to another or
 * out of one. One state value drives both, so at most one of them is open. What is shown comes
 * from the active thread in the agent store, and a move goes back through that store. While a run
 * is busy or a move is under way, the entry that opens the sheet and the buttons that move are
 * disabled.
 */
import { isRunBusy } from "common/agent";
import { Check, Ellipsis, Folder } from "lucide-react";
import { useRef, useState } from "react";
import { useNavigate } from "react-router";
import { useAction } from "@/core/async";
import { Button, IconButton, Menu, MenuItem, MobileSheet, Notice, Spinner } from "@/core/ui";
import { projectAddress, sectionAddress } from "../rules/address";
import { activeThreadOf } from "../state/createAgentStore";
import { useAgentState, useAgentStore } from "../state/store";

export default function ConversationMenu() {
  const { moveThread } = useAgentStore();
  const navigate = useNavigate();
  // The offer to manage projects tests for a length of 0, so a list that is still undefined does
  // not claim that there are none.
  const projects = useAgentState((state) => state.projects);
  const current = useAgentState((state) => activeThreadOf(state)?.projectId);
  // The name held in the thread's own context, used when its project is not found in the list.
  const heldName = useAgentState((state) => activeThreadOf(state)?.context?.project?.name);
  // Gives undefined when no thread is active, which counts as not busy.
  const isBusy = useAgentState((state) =>
    activeThreadOf(state)?.runs.some(({ status }) => isRunBusy(status)),
  );
  const [open, setOpen] = useState<"menu" | "dialog">();
  const button = useRef<HTMLButtonElement>(null);
  const move = useAction();
  const isLocked = isBusy || move.isBusy;
  // Removing the sheet would leave the keyboard focus nowhere useful, so it goes back to the
  // button that started it all.
  const close = () => {
    setOpen(undefined);
    button.current?.focus();
  };
  // `null` takes the conversation out of its project. Closing waits for `run`, so the sheet stays
  // to show the progress while the move is under way.
  const moveTo = (id: string | null) => move.run(() => moveThread(id)).then(close);
  const manage = () => navigate(sectionAddress("projects"));
  // The menu's `onClose` clears the state only if it is still "menu". Choosing to move sets
  // "dialog", and a close of the menu that comes after it would otherwise shut the new sheet as
  // well; the updater form makes sure that the latest value is tested.
  return (
    <>
      <IconButton
        ref={button}
        label="对话菜单"
        aria-expanded={open === "menu"}
        onClick={() => setOpen(open ? undefined : "menu")}
      >
        <Ellipsis size={18} />
      </IconButton>
      {open === "menu" && (
        <Menu
          anchor={button}
          label="对话操作"
          align="end"
          onClose={() => setOpen((now) => (now === "menu" ? undefined : now))}
        >
          <MenuItem
            disabled={isLocked}
            hint={isBusy && "请先停止生成或处理待确认操作"}
            onSelect={() => setOpen("dialog")}
          >
            移至项目
          </MenuItem>
          {current && <MenuItem onSelect={() => navigate(projectAddress(current))}>查看所属项目</MenuItem>}
          {projects?.length === 0 && <MenuItem onSelect={manage}>管理项目</MenuItem>}
        </Menu>
      )}
      {open === "dialog" && (
        <MobileSheet title="移至项目" desktopDialog onClose={close}>
          <div className="flex flex-col gap-3">
            {current && (
              <p className="text-muted">
                当前项目：{projects?.find(({ id }) => id === current)?.name ?? heldName ?? "未命名项目"}
              </p>
            )}
            {isBusy && <Notice>请先停止生成或处理待确认操作，再移动对话。</Notice>}
            <ul aria-label="项目列表" className="space-y-2 empty:hidden">
              {projects?.map(({ id, name }) => (
                <li key={id}>
                  <Button
                    size="lg"
                    className="w-full"
                    icon={<Folder size={16} className="shrink-0 text-muted" />}
                    disabled={isLocked || id === current}
                    onClick={() => moveTo(id)}
                  >
                    <span className="flex-1 truncate text-left">{name}</span>
                    {id === current && (
                      <>
                        <Check size={14} />
                        当前项目
                      </>
                    )}
                  </Button>
                </li>
              ))}
            </ul>
            {projects?.length === 0 && (
              <>
                <p className="text-muted">还没有项目，可先创建一个项目。</p>
                <Button onClick={manage}>管理项目</Button>
              </>
            )}
            {current && (
              <Button disabled={isLocked} onClick={() => moveTo(null)}>
                移出项目
              </Button>
            )}
            {move.isBusy && <Notice icon={<Spinner size={14} />}>正在移动对话…</Notice>}
          </div>
        </MobileSheet>
      )}
    </>
  );
}
