import type { TodoAttachment } from "common/tasks";
import { Hono } from "hono";
import type { Backend } from "../../core/backend";
import { createFiles, readUpload } from "../../core/files";
import { idParam, notFound, type SignedIn } from "../../core/http";
import { createBelongings, type StoredAttachment } from "../belongings";
import { createTodos } from "../todos";

const LARGEST_MB = 50;

export function todoAttachments(backend: Backend) {
  const { attachments } = createBelongings(backend);
  const todos = createTodos(backend);
  const files = createFiles(backend);
  const show = ({ id, original_name, size }: StoredAttachment): TodoAttachment => ({
    id,
    original_name,
    size,
  });

  function find(user: number, id: number) {
    const found = attachments.locate(id);
    const todo = found && todos.locate(user, found.record.todo_id);
    if (!todo || todo.todo.deleted_at) throw notFound("附件不存在或已被删除");
    return { ...found, todo };
  }

  return new Hono<SignedIn>()
    .get("/todos/:id/attachments", (context) => {
      const { owner, todo } = todos.find(context.var.userId, idParam(context));
      const own = attachments.list(owner).filter(({ todo_id }) => todo_id === todo.id);
      return context.json(own.reverse().map(show));
    })
    .post("/todos/:id/attachments", async (context) => {
      const user = context.var.userId;
      const id = idParam(context);
      todos.findToWrite(user, id);
      const { name, type, bytes } = await readUpload(context, "file", LARGEST_MB);
      const stored = await files.keep(user, bytes);
      try {
        // The task may have been moved or deleted while the file was on its way.
        const { owner } = todos.findToWrite(user, id);
        const fields = { todo_id: id, original_name: name, size: bytes.length, type, stored };
        return context.json(show(attachments.insert(owner, fields)));
      } catch (error) {
        await files.remove(stored);
        throw error;
      }
    })
    .get("/todo-attachments/:id/download", (context) => {
      const { record } = find(context.var.userId, idParam(context));
      const { stored, original_name: name, type } = record;
      return files.send(context, { stored, name, type }, "download");
    })
    .delete("/todo-attachments/:id", async (context) => {
      const { owner, record, todo } = find(context.var.userId, idParam(context));
      todos.toWrite(todo);
      attachments.remove(owner, record.id);
      await files.remove(record.stored);
      return context.json({});
    });
}
