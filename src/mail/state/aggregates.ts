/*
 * The store's actions on aggregate rules: opening a group, filling in the form, creating a rule
 * and deleting one. They change the shared page state, leave loading and navigation to the parts
 * passed in, and report failures as toasts. State is read again after a wait, because other
 * actions may have changed it.
 */
import {
  type EmailRow,
  type MailAggregateRule,
  type MailAggregateRuleInput,
  matchesAggregateRule,
} from "common/mail";
import { api, fresh } from "@/core/api";
import { messageOf } from "@/core/messageOf";
import { prefilledRule } from "../rules/aggregates";
import { groupQuery } from "../rules/list-query";
import { senderLabel } from "../rules/mail-texts";
import type { Loading } from "./loading";
import type { Navigation } from "./navigation";
import type { Page } from "./page";

export function createAggregates(page: Page, loading: Loading, navigation: Navigation) {
  const { getState, setState, setMember, readMails, toast } = page;

  // Shared by the form and the shortcut for a sender. Callers check isCreatingRule first; it is
  // set before the first wait, so a second click finds it.
  async function create(rule: MailAggregateRuleInput, success: string, failure: string) {
    setState({ isCreatingRule: true });
    try {
      await api.mail.addAggregateRule(rule);
      // Closed after the server accepted the rule, so a refused one keeps what the user typed.
      setState({ ruleForm: null });
      await loading.loadRules();
      await loading.loadFirstPage();
      toast.success(success);
    } catch (error) {
      toast.error(messageOf(error, failure));
    }
    // Reached after a failure too, since the catch does not throw again; otherwise no further rule
    // could be created.
    setState({ isCreatingRule: false });
  }

  return {
    async toggleAggregateGroup({ id }: MailAggregateRule) {
      const { expandedGroups, fetchingGroups, groupMails, filters } = getState();
      setMember("expandedGroups", id, !expandedGroups.has(id));
      // Tests the sets as they were before the flip, so an id in expandedGroups means the group
      // was just closed. setMember must therefore not alter that set in place. Members already
      // loaded or on their way are not fetched again.
      if (expandedGroups.has(id) || fetchingGroups.has(id) || groupMails.has(id)) return;
      setMember("fetchingGroups", id, true);
      loading.refreshGroupCounts();
      try {
        const members = await readMails(() => fresh(() => api.mail.getEmails(groupQuery(filters, id))));
        // Copies the current map, not the one from before the wait, so groups that loaded
        // meanwhile are kept.
        setState({ groupMails: new Map(getState().groupMails).set(id, members) });
      } catch (error) {
        toast.error(messageOf(error, "聚合邮件加载失败"));
      }
      // After a failure groupMails still lacks the id, so opening the group again retries.
      setMember("fetchingGroups", id, false);
    },

    openAggregateDialog: (mail?: EmailRow, mode?: MailAggregateRule["match_type"]) =>
      setState({ ruleForm: prefilledRule(mail, mode) }),

    async createAggregateRule() {
      const { ruleForm, isCreatingRule } = getState();
      if (!ruleForm || isCreatingRule) return;
      const rule = { ...ruleForm, name: ruleForm.name.trim(), match_value: ruleForm.match_value.trim() };
      // Spaces alone count as empty: nothing is sent and the form stays open.
      if (rule.name && rule.match_value) await create(rule, "聚合规则已创建", "聚合规则创建失败");
    },

    async aggregateSender(mail: EmailRow) {
      const { rules, isCreatingRule } = getState();
      const address = mail.from_address.trim();
      if (!address || isCreatingRule) return;
      // The comparison uses the trimmed address, the same one a new rule would get.
      const existing = rules.find(
        (rule) =>
          rule.match_type === "sender" && matchesAggregateRule(rule, { ...mail, from_address: address }),
      );
      // A second rule for the sender would add nothing, so the existing group is opened instead.
      if (existing) {
        setMember("expandedGroups", existing.id, true);
        toast.info(`“${existing.name}”已经聚合`);
        return;
      }
      const name = senderLabel(mail);
      if (!confirm(`聚合 ${name} 的所有邮件？`)) return;
      await create(
        { name, match_type: "sender", match_value: address },
        `已聚合 ${name} 的所有邮件`,
        "聚合失败",
      );
    },

    async removeAggregateRule({ id, name }: MailAggregateRule) {
      if (!confirm(`删除聚合“${name}”？邮件本身不会被删除。`)) return;
      try {
        await api.mail.deleteAggregateRule(id);
      } catch (error) {
        toast.error(messageOf(error, "聚合规则删除失败"));
        // The rule still exists on the server, so everything here stays as it was.
        return;
      }
      // The rule's traces go as well: its place among the rules, its open state and its loaded
      // mails.
      loading.forgetRule(id);
      setMember("expandedGroups", id, false);
      setState({ groupMails: new Map([...getState().groupMails].filter(([other]) => other !== id)) });
      // The address still names the deleted rule, so the page moves to the list of rules.
      if (getState().filters.aggregateId === id) navigation.selectView("aggregate");
      toast.success("聚合规则已删除");
    },
  };
}
