void add_mapwindow_commands() {}
