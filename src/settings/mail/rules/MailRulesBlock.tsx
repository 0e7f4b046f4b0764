/*
 * Shows the mail rules and lets the user create, switch and delete them. Once the server has
 * accepted a change, it goes through show, which patches the held list, starts a reload and
 * announces the result. Creating is left to RuleForm, which hands back the new rule. Switching and
 * deleting share one busy flag, so the controls of all rows are disabled while either runs.
 */
import type { MailRule } from "common/mail";
import { Plus, Reply, Tag, Trash2 } from "lucide-react";
import { useState } from "react";
import { api } from "@/core/api";
import { useAction, useLoad } from "@/core/async";
import { Button, IconButton, Switch, useToast } from "@/core/ui";
import { TitledCard } from "../../TitledCard";
import { LoadFailure, LoadingCard } from "../cards";
import { RuleForm } from "./RuleForm";
import { ruleSummary } from "./rule-form";

export function MailRulesBlock() {
  const toast = useToast();
  const rules = useLoad("rules", api.mail.getRules, { failure: "邮件规则加载失败" });
  const [isFormOpen, setFormOpen] = useState(false);
  const switching = useAction("规则状态更新失败");
  const deleting = useAction("删除失败");
  const isBusy = switching.isBusy || deleting.isBusy;

  /** A write stands even when the list cannot be read after it: that failure is told by itself. */
  function show(change: (list: MailRule[]) => MailRule[], message: string) {
    // Patching first puts the change on screen without waiting for the reload, which is started
    // but not awaited.
    rules.patch(change);
    rules.reload();
    toast.success(message);
  }

  // The rule already exists when the form hands it over, so nothing is sent from here.
  function takeCreated(created: MailRule) {
    setFormOpen(false);
    show((list) => [...list, created], "规则已创建");
  }

  function toggle(rule: MailRule) {
    // Only switching on a replying rule asks for consent. Switching one off, or switching a rule
    // with another action, goes ahead at once.
    const startsReplying = !rule.is_active && rule.action === "auto_reply";
    if (startsReplying && !confirm("启用后，这条规则可能自动对外发送邮件。确认启用？")) return;
    // Here is_active is a number, 1 or 0, unlike the boolean of an account. The copy leaves the
    // listed rule as it was, so a failed request changes nothing on screen; the same copy is sent
    // whole and then put into the list.
    const changed: MailRule = { ...rule, is_active: rule.is_active ? 0 : 1 };
    switching.run(async () => {
      await api.mail.updateRule(rule.id, changed);
      show(
        (list) => list.map((other) => (other.id === rule.id ? changed : other)),
        changed.is_active ? "规则已启用" : "规则已停用",
      );
    });
  }

  // The question comes first, and declining it means that no request starts.
  const remove = ({ id }: MailRule) =>
    confirm("确认删除此规则？") &&
    deleting.run(async () => {
      await api.mail.deleteRule(id);
      show((list) => list.filter((other) => other.id !== id), "规则已删除");
    });

  // A reload follows each change to the rules. Asking for missing data as well keeps the list and
  // an open form on screen meanwhile, where the loading card would unmount the form and lose what
  // was typed.
  if (rules.isLoading && !rules.data) return <LoadingCard />;
  return (
    <TitledCard
      title="AI 规则"
      aside={
        <Button
          size="sm"
          icon={<Plus size={14} />}
          aria-expanded={isFormOpen}
          className="max-md:my-2"
          onClick={() => setFormOpen(!isFormOpen)}
        >
          新建规则
        </Button>
      }
    >
      <LoadFailure {...rules} />
      {rules.data?.length === 0 && !isFormOpen && (
        <div className="border-line border-t px-4 py-6 text-center">
          <p>尚未创建规则</p>
          <p className="text-muted text-sm">创建规则让 AI 自动处理特定邮件</p>
        </div>
      )}
      <ul>
        {rules.data?.map((rule) => {
          const Icon = rule.action === "auto_reply" ? Reply : Tag;
          return (
            <li key={rule.id} className="flex items-center gap-3 border-line border-t py-3 pr-2 pl-4">
              <Icon size={16} className="shrink-0 text-muted" />
              <div className="wrap-anywhere min-w-0 flex-1">
                <p className="font-medium">{rule.name}</p>
                <p className="line-clamp-3 text-muted text-sm">{ruleSummary(rule)}</p>
              </div>
              <Switch
                aria-label={`${rule.is_active ? "停用" : "启用"}规则 ${rule.name}`}
                checked={Boolean(rule.is_active)}
                disabled={isBusy}
                onChange={() => toggle(rule)}
              />
              <IconButton label={`删除规则 ${rule.name}`} disabled={isBusy} onClick={() => remove(rule)}>
                <Trash2 size={16} />
              </IconButton>
            </li>
          );
        })}
      </ul>
      {isFormOpen && <RuleForm onCreated={takeCreated} onCancel={() => setFormOpen(false)} />}
    </TitledCard>
  );
}
