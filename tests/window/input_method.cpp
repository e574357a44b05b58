// Stands in for a Japanese input method: vowels become a word in hiragana, F7 makes katakana of it, and Enter accepts it. A module
// of GTK's, which a program takes with GTK_PATH and GTK_IM_MODULE=vowels.
#include <gtk/gtk.h>
#include <gtk/gtkimmodule.h>
#include <string_view>

namespace {

struct Vowels {
    GtkIMContext parent;
    GString* word; // as it is shown while it is written
    gboolean has_focus;
};
struct VowelsClass {
    GtkIMContextClass parent;
};
G_DEFINE_TYPE(Vowels, vowels, GTK_TYPE_IM_CONTEXT)

constexpr gunichar first_hiragana = U'あ', to_katakana = U'ア' - U'あ';

void show(Vowels* self, char const* word)
{
    auto const was_open = self->word->len > 0, is_open = *word != '\0';
    g_string_assign(self->word, word);
    if (!was_open && is_open)
        g_signal_emit_by_name(self, "preedit-start");
    g_signal_emit_by_name(self, "preedit-changed");
    if (was_open && !is_open)
        g_signal_emit_by_name(self, "preedit-end");
}

// Gives whether the program is to leave the key alone.
gboolean filter(GtkIMContext* context, GdkEvent* event)
{
    auto* self = reinterpret_cast<Vowels*>(context);
    if (!self->has_focus || gdk_event_get_event_type(event) != GDK_KEY_PRESS)
        return FALSE;
    auto const key = gdk_key_event_get_keyval(event);
    g_autoptr(GString) word = g_string_new(self->word->str);
    if (auto const vowel = std::string_view("aiueo").find(static_cast<char>(key)); key < 0x80 && vowel != std::string_view::npos) {
        g_string_append_unichar(word, first_hiragana + 2 * static_cast<gunichar>(vowel)); // small letters stand between them
    } else if (word->len == 0) {
        return FALSE;
    } else if (key == GDK_KEY_F7) {
        g_string_truncate(word, 0);
        for (auto const* letter = self->word->str; *letter; letter = g_utf8_next_char(letter))
            g_string_append_unichar(word, g_utf8_get_char(letter) + to_katakana);
    } else if (key == GDK_KEY_Return) {
        g_signal_emit_by_name(self, "commit", word->str);
        g_string_truncate(word, 0);
    } else {
        return FALSE;
    }
    show(self, word->str);
    return TRUE;
}

void vowels_init(Vowels* self) { self->word = g_string_new(nullptr); }

void vowels_class_init(VowelsClass* type)
{
    type->parent.filter_keypress = filter;
    type->parent.focus_in = [](GtkIMContext* context) { reinterpret_cast<Vowels*>(context)->has_focus = TRUE; };
    type->parent.focus_out = [](GtkIMContext* context) { reinterpret_cast<Vowels*>(context)->has_focus = FALSE; };
    type->parent.get_preedit_string = [](GtkIMContext* context, char** text, PangoAttrList** looks, int* cursor) {
        auto const* word = reinterpret_cast<Vowels*>(context)->word;
        if (text)
            *text = g_strdup(word->str);
        if (looks)
            *looks = pango_attr_list_new();
        if (cursor)
            *cursor = static_cast<int>(g_utf8_strlen(word->str, -1));
    };
}

}

extern "C" {
G_MODULE_EXPORT void g_io_module_load(GIOModule* module)
{
    g_type_module_use(G_TYPE_MODULE(module)); // for good
    g_io_extension_point_implement(GTK_IM_MODULE_EXTENSION_POINT_NAME, vowels_get_type(), "vowels", 0);
}
G_MODULE_EXPORT void g_io_module_unload(GIOModule*) { }
}
